#include "objs/fracture/tuvo_fracture.h"

#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/math/tuvo_matrix.h"
#include "objs/mesh/tuvo_geometrydata.h"

static constexpr char kPart[] = "fracture";

Fracture *FractureNew(const char *name) {
    Fracture *fracture = new Fracture;
    fracture->asset = LibBindAsset(name, fracture);
    fracture->settings.cutters.fracture = fracture;
    return fracture;
}

Fracture *FractureFree(Fracture *fracture) {
    if (!AssetRelease(fracture)) return fracture;
    fracture->asset = nullptr;
    FractureClearSlices(fracture);
    fracture->chunks.clear();
    fracture->mesh.hold(nullptr);
    RefRetire(fracture);
    return nullptr;
}

void FractureSetMesh(Fracture *fracture, Mesh *mesh) {
    FractureClearSlices(fracture);
    FractureClearChunks(fracture);
    fracture->mesh = mesh;
}

void FractureSetType(Fracture *fracture, int32_t type) {
    FractureClearSlices(fracture);
    FractureSettings *settings = &fracture->settings;
    settings->cutters = {};
    settings->cutters.fracture = fracture;
    settings->voronoi = {};
    if (type < kManual || type > kChips) return;
    settings->type = type;
    if (type == kManual) FractureSetCutterCount(&settings->cutters, 1);
    if (type == kVoronoi) settings->voronoi = {8, std::vector<vec3>(8)};
}

void FractureSetCutterCount(FractureCutters *cutters, uint16_t count) {
    FractureCutter added;
    added.param = {cutters->noise, float(cutters->subdiv)};
    if (cutters->fracture->settings.type == kPlanes) added.scale = {1.1f, 1.1f, 1};
    if (count > cutters->all.size()) cutters->all.resize(count, added);
    cutters->count = count;
}

void FractureMoveSlice(FractureCutters *cutters, uint16_t index) {
    const FractureCutter &cutter = cutters->all[index];
    if (FractureSlice *slice = FractureGetSlice(cutters->fracture, index))
        slice->local_matrix = mat4_set_loc_rot_scl(cutter.location, cutter.rotation, cutter.scale);
}

// Scripts may have held the fracture since before the last save: the next one writes it all the same.
static void touch(Fracture *fracture) {
    if (fracture->asset) lib_touch(fracture->asset);
}

static void free_slice(FractureSlice *slice) { RefFree(slice); }

void FractureClearSlices(Fracture *fracture) {
    touch(fracture);
    ListFree<FractureSlice>(&fracture->slices, nullptr, free_slice);
}

void FractureAllocSlices(Fracture *fracture, uint16_t count) {
    FractureClearSlices(fracture);
    while (fracture->slices.count < count) ListAdd(&fracture->slices, new FractureSlice);
}

FractureSlice *FractureGetSlice(Fracture *fracture, uint16_t index) {
    return index < fracture->slices.count ? fracture->slices[index] : nullptr;
}

// Whether nobody has asked yet for the chunks that the side file may hold.
static bool are_absent(const Fracture &fracture) {
    bool is_loading = fracture.asset && fracture.asset->flags & kAssetLoading;
    return fracture.chunks.empty() && fracture.asset && !(fracture.options & fChunksChanged) && !is_loading;
}

static bool is_stored(const Fracture &fracture) {
    return lib_file_exists(AssetPartFileName(*fracture.asset, kPart).c_str());
}

const std::vector<ChunkUse> &FractureNeedChunks(Fracture *fracture) {
    if (are_absent(*fracture) && !SideDataIsLoading()) SideDataLoad(fracture->asset, kPart);
    return fracture->chunks;
}

static void mark_as_changed(Fracture *fracture) {
    fracture->options |= fChunksChanged;
    touch(fracture);
}

void FractureClearChunks(Fracture *fracture) {
    if (fracture->chunks.empty() && !(are_absent(*fracture) && is_stored(*fracture))) return;
    fracture->chunks.clear();
    mark_as_changed(fracture);
    if (!(fracture->options & fHoldRevision)) ++fracture->revision;
}

void FractureAllocChunks(Fracture *fracture, uint16_t count) {
    std::vector<ChunkUse> *chunks = &fracture->chunks;
    if (!SideDataIsLoading()) {
        FractureClearChunks(fracture);
        mark_as_changed(fracture);
    } else if (!are_absent(*fracture)) {
        chunks = &fracture->outdated;
    }
    while (chunks->size() < count) chunks->push_back(FractureChunkNew());
}

FractureChunk *FractureGetChunk(Fracture *fracture, uint16_t index) {
    bool is_outdated = SideDataIsLoading() && !fracture->outdated.empty();
    const std::vector<ChunkUse> &chunks = is_outdated ? fracture->outdated : FractureNeedChunks(fracture);
    return index < chunks.size() ? chunks[index].get() : nullptr;
}

bool FractureSetChunkOptions(Fracture *fracture, uint16_t index, int32_t options) {
    FractureChunk *chunk = FractureGetChunk(fracture, index);
    if (!chunk) return false;
    chunk->options = options;
    mark_as_changed(fracture);
    return true;
}

int32_t FractureGetChunkOptions(Fracture *fracture, uint16_t index) {
    const FractureChunk *chunk = FractureGetChunk(fracture, index);
    return chunk ? chunk->options : -1;
}

static void write_slices(const Fracture &fracture, LuaText *text) {
    if (!fracture.slices.count) return;
    LuaTextList list(text);
    LuaTextPrint(text, "Fracture.AllocSlices(fra,%d)\n", fracture.slices.count);
    for (uint16_t i = 0; i < fracture.slices.count; ++i) {
        FractureSlice *slice = fracture.slices[i];
        LuaTextItem(text);
        LuaTextLocal(text, "slc", "Fracture.GetSlice(fra,%d)", i);
        ScriptSave(text, "slc", slice);
        LuaTextLocal(text, "geo", "slc.geometry");
        for (const GeometryPart &part : kGeometryParts) {
            if (part.build && part.blocks(&slice->geometry)[0]->data)
                part.write(slice->geometry, "geo", text);
        }
    }
}

static void write_chunks(const Fracture &fracture, LuaText *text) {
    if (fracture.chunks.empty()) return;
    LuaTextList list(text);
    LuaTextLocal(text, "fra", "Lib:GetFracture(%u)", fracture.asset->uid);
    LuaTextPrint(text, "Fracture.AllocChunks(fra,%d)\n", fracture.chunks.size());
    for (size_t i = 0; i < fracture.chunks.size(); ++i) {
        LuaTextItem(text);
        LuaTextLocal(text, "chk", "Fracture.GetChunk(fra,%d)", i);
        ScriptSave(text, "chk", fracture.chunks[i].get());
        LuaTextLocal(text, "geo", "chk.geometry");
        GeometryWriteLua(&fracture.chunks[i]->mesh->geometry, text);
    }
}

static void save_chunks(Fracture *fracture) {
    fracture->outdated.clear();
    bool has_changed = fracture->options & fChunksChanged;
    if (!has_changed && (fracture->chunks.empty() || is_stored(*fracture))) return;
    LuaText text = SideDataText();
    write_chunks(*fracture, &text);
    SideDataSave(text, fracture->asset, kPart, [fracture] { fracture->options &= ~fChunksChanged; });
}

void FractureWriteLua(Fracture *fracture, LuaText *text) {
    LuaTextLocal(text, "fra", "Fracture.New(%q)", fracture->asset->name);
    if (uint32_t uid = fracture->mesh.uid()) LuaTextPrint(text, "fra:SetMesh(Lib:GetMesh(%u))\n", uid);
    LuaTextPrint(text, "fra.revision=%u\n--{{\n", fracture->revision);
    ScriptSave(text, "fra", fracture);
    write_slices(*fracture, text);
    LuaTextPrint(text, "--}}\n");
    save_chunks(fracture);
}
