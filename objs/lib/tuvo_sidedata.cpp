#include "objs/lib/tuvo_sidedata.h"

#include "objs/lib/tuvo_lib.h"

#include <cstdlib>
#include <cstring>

uint8_t *SideDataAlloc(SideData *block, uint32_t size) {
    if (!size) {
        SideDataFree(block);
    } else if (void *data = realloc(block->data, size)) {
        uint32_t kept = block->data ? std::min(block->size, size) : 0;
        block->data = static_cast<uint8_t *>(data);
        memset(block->data + kept, 0, size - kept);
        block->size = size;
    }
    block->changed = true;
    return block->data;
}

void SideDataSet(SideData *block, std::string_view bytes) {
    if (block->loading && block->data) return;
    SideDataAlloc(block, uint32_t(bytes.size()));
    if (block->data) memcpy(block->data, bytes.data(), bytes.size());
    block->changed = !block->loading;
}

void SideDataFree(SideData *block) {
    free(block->data);
    block->data = nullptr;
    block->size = 0;
}

bool SideDataNeed(SideData *block, const Asset *asset, const char *part) {
    if (block->data || block->loading || !asset) return block->data;
    block->loading = true;
    LibLoad(AssetPartFileName(*asset, part).c_str());
    block->loading = false;
    return block->data;
}

void SideDataRelease(SideData *block) {
    if (block->changed) return;
    free(block->data);
    block->data = nullptr;
}
