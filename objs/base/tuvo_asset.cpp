#include "objs/base/tuvo_asset.h"

#include "objs/base/tuvo_utils.h"

#include <utility>

AssetMissing asset_missing;
bool asset_left_out;

uint32_t asset_take_missing(AssetType type) {
    return asset_missing.type == type ? std::exchange(asset_missing, {}).uid : 0;
}

int AssetKindIndex(AssetType type) {
    for (int i = 0; i < kAssetKindCount; ++i) {
        if (asset_kinds[i].type == type) return i;
    }
    return -1;
}

const AssetKind &asset_kind(const Asset &asset) { return asset_kinds[AssetKindIndex(asset.type)]; }

AssetType AssetFileType(std::string_view file) {
    char tag[5] = "";
    if (file.size() >= 4) file.copy(tag, 4, file.size() - 4);
    return AssetType(AssetTag(tag));
}

Asset *AssetNew(const char *text, AssetType type) {
    Asset *asset = new Asset;
    std::string_view name = utils_split_name_uid(text, &asset->uid);
    asset->file_uid = asset->uid;
    asset->name_hash = UtilsHash(name);
    asset->type = type;
    utils_copy_text(asset->name, name);
    return asset;
}

void lib_free_asset_object(Asset *asset) {
    auto free = asset_kind(*asset).free;
    if (asset->object && free) free(asset->object);
}

static void delete_when_done(Asset *asset) {
    if (!asset->freed || asset->records) return;
    RefRetire(asset);
}

void AssetFree(Asset *asset) {
    LvmInvalidate(asset);
    lib_free_asset_object(asset);
    asset->freed = true;
    delete_when_done(asset);
}

bool asset_unload(Asset *asset, const void *record) {
    if (asset->links || asset->flags & kAssetLoading) return false;
    if (asset->object == record) asset->object = nullptr;
    return true;
}

void asset_forget(Asset *asset) {
    --asset->records;
    delete_when_done(asset);
}

bool asset_release(Asset *asset, const void *record) {
    if (!asset_unload(asset, record)) return false;
    asset_forget(asset);
    return true;
}

std::string AssetFileName(const Asset &asset) {
    std::string file = asset.name;
    if (asset.file_uid >= 0) file += '@' + std::to_string(asset.file_uid);
    uint32_t tag = uint32_t(asset.type);
    for (int i = 0; i < 4; ++i) file += char(tag >> i * 8);
    return file;
}

std::string AssetPartFileName(const Asset &asset, const char *part) {
    int64_t uid = asset.file_uid >= 0 ? asset.file_uid : asset.uid;
    return std::string(utils_get_directory(asset.name)) + std::to_string(uid) + '.' + part;
}
