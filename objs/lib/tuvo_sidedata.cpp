#include "objs/lib/tuvo_sidedata.h"

#include "objs/base/tuvo_scope.h"
#include "objs/lib/tuvo_assetfile.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>
#include <vector>

static bool side_file_runs;

SideData &SideData::operator=(SideData &&other) noexcept {
    std::swap(data, other.data);
    std::swap(size, other.size);
    std::swap(changed, other.changed);
    return *this;
}

SideData::~SideData() { free(data); }

bool SideDataResize(SideData *block, uint64_t size) {
    if (size > UINT32_MAX) return false;
    if (!size) {
        SideDataFree(block);
    } else {
        uint32_t kept = block->data ? std::min(block->size, uint32_t(size)) : 0;
        void *data = realloc(block->data, size);
        if (!data) return false;
        block->data = static_cast<uint8_t *>(data);
        memset(block->data + kept, 0, size - kept);
    }
    block->size = uint32_t(size);
    block->changed = true;
    return true;
}

bool SideDataSet(SideData *block, std::string_view bytes) {
    if (side_file_runs && block->data) return false;
    if (!SideDataResize(block, bytes.size())) return false;
    std::copy(bytes.begin(), bytes.end(), block->data);
    block->changed = !side_file_runs;
    return true;
}

bool SideDataSetAll(std::initializer_list<SideDataPart> parts) {
    std::vector<SideData> blocks(parts.size());
    auto filled = blocks.begin();
    for (const SideDataPart &part : parts) {
        if (!SideDataResize(&*filled, part.bytes.size())) return false;
        std::copy(part.bytes.begin(), part.bytes.end(), filled->data);
        filled++->changed = !side_file_runs;
    }
    filled = blocks.begin();
    for (const SideDataPart &part : parts) *part.block = std::move(*filled++);
    return true;
}

void SideDataLoad(Asset *asset, const char *part) {
    AssetHold hold(asset); // the file is a script like any other: it may ask for the record to be freed
    LibFileScope scope(asset);
    Holding running(&side_file_runs, true);
    LibLoad(AssetPartFileName(*asset, part).c_str());
}

bool SideDataIsLoading() { return side_file_runs; }

bool SideDataNeed(SideData *block, Asset *asset, const char *part) {
    if (!block->data && asset) SideDataLoad(asset, part);
    return block->data;
}

bool SideDataReload(SideData *block, Asset *asset, const char *part) {
    // An error in the side file may pass through here.
    struct Kept {
        SideData *block, before = std::move(*block);
        ~Kept() {
            if (!block->data) *block = std::move(before);
        }
    } kept{block};
    return SideDataNeed(block, asset, part);
}

void SideDataFree(SideData *block) {
    free(block->data);
    block->data = nullptr;
    block->changed = false;
}

void SideDataRelease(SideData *block) {
    if (!block->changed) SideDataFree(block);
}

LuaText SideDataText() {
    StreamClear(&lib->data_stream);
    return {&lib->data_stream, {}};
}

void SideDataSave(const LuaText &text, const Asset *asset, const char *part, std::function<void()> stored) {
    lib->saving->complete &= text.complete;
    // A duplicate is written under an entry that has no record yet, and its file isn't the record's own.
    if (!text.complete || !LibSaveAssetData(asset, part) || !asset->object) return;
    lib->saving->ends.push_back([stored](bool saved) {
        if (saved) stored();
    });
}
