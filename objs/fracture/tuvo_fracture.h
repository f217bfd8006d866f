// The fracture asset: a closed mesh, the shell, and the chunks into which it breaks. Its settings say how to
// make the slices, closed solids that cut the shell; the chunks are what they cut it into.
//
// The chunks lie in a side file of their own. They come into memory when something asks for them, and a
// change to them stays there until it has been saved.
#pragma once

#include "objs/base/tuvo_list.h"
#include "objs/fracture/tuvo_chunk.h"

struct Fracture;

enum FractureOption : uint32_t {
    fDisplayChunks = 1,
    fDisplayCore = 2,
    fResolveHoles = 4,         // kept for editors: cuts always do it
    fImproveTriangulation = 8, // likewise
    fChunksChanged = 16,       // the side file doesn't hold the chunks as they are, be there none
    fHoldRevision = 32,        // objects keep the pieces that they have
};

enum FractureType : int32_t { kManual, kVoronoi, kPlanes, kChips };

// The place of a solid that cuts.
struct FractureCutter {
    uint32_t shape = 0; // the uid of its mesh, for kManual
    vec3 location, rotation;
    vec3 scale = {1, 1, 1};
    vec2 param; // the noise and the subdivisions of a plane
};

// The settings of all types that cut with one solid after the other. Each uses some of them.
struct FractureCutters {
    Fracture *fracture = nullptr; // owner
    uint16_t count = 0;
    std::vector<FractureCutter> all; // those past the count come back as they were when it is raised again
    int32_t spread = 1;              // 0 random places, 1 evenly along the axes, 2 those that are set
    vec3 distribution = {0, 0, 4};   // how many along each axis
    float noise = 0;
    uint8_t subdiv = 1;
    bool random_rotation = false;
    vec3 rotation_range; // either way, in degrees
    bool random_scale = false;
    vec3 scale_range = {1, 1, 1};
};

struct VoronoiFracture {
    uint16_t count = 0;
    std::vector<vec3> all;    // the points that the cells lie around; likewise
    int32_t shell_bounds = 0; // kConvexHull for cells that fill the shell's hull; others fill its box
    int32_t spread = 0;       // 0 random points, 1 a grid, others those that are set
};

struct FractureSettings {
    int32_t type = kManual;
    float shell_scale = 0;
    uint32_t core_mesh = 0; // the uid of a mesh that hollows the shell, 0 for none
    mat4 core_transform = mat4_identity();
    int32_t selection_index = 0;
    FractureCutters cutters;
    VoronoiFracture voronoi;
};

struct FractureSlice {
    mat4 local_matrix = {}; // to the shell's space
    Geometry geometry;      // points and triangles over them, without vertices
};

struct Fracture {
    Asset *asset = nullptr;
    AssetUse<Mesh> mesh; // the shell
    uint32_t options = 0;
    FractureSettings settings;
    List<FractureSlice, uint16_t> slices;
    std::vector<ChunkUse> chunks;   // in memory; see FractureNeedChunks
    std::vector<ChunkUse> outdated; // what the side file fills when there are others in memory
    uint32_t revision = 0;          // of the chunks
};

Fracture *FractureNew(const char *name);    // a name, or null
Fracture *FractureFree(Fracture *fracture); // null when it was freed
void FractureWriteLua(Fracture *fracture, LuaText *text);

void FractureSetMesh(Fracture *fracture, Mesh *mesh);   // drops slices and chunks
void FractureSetType(Fracture *fracture, int32_t type); // with the type's first settings

void FractureSetCutterCount(FractureCutters *cutters, uint16_t count);
void FractureMoveSlice(FractureCutters *cutters, uint16_t index); // to where its cutter is, once it is built

void FractureClearSlices(Fracture *fracture);
void FractureAllocSlices(Fracture *fracture, uint16_t count);
int32_t FractureBuildSlices(Fracture *fracture); // how many; -1 without a shell, -2 for too many
void FractureCleanSlices(Fracture *fracture);    // builds them from cutters as they are at first
FractureSlice *FractureGetSlice(Fracture *fracture, uint16_t index); // null when there is none

// The chunks, from the side file when they aren't in memory. That is a script.
const std::vector<ChunkUse> &FractureNeedChunks(Fracture *fracture);
// Cuts the shell by the slices. Gives the number of chunks, or why there are none.
enum FractureFault : int32_t {
    kShellIsOpen = -1, // or missing; the chunks stay as they were
    kCoreIsOpen = -2,  // likewise
    kCoreFailed = -3,
    kCellFailed = -4,
    kSliceIsOpen = -5,
};
int32_t FractureBuildChunks(Fracture *fracture);
void FractureClearChunks(Fracture *fracture);
void FractureAllocChunks(Fracture *fracture, uint16_t count);
FractureChunk *FractureGetChunk(Fracture *fracture, uint16_t index); // null when there is none
bool FractureSetChunkOptions(Fracture *fracture, uint16_t index, int32_t options);
int32_t FractureGetChunkOptions(Fracture *fracture, uint16_t index); // -1 when there is none
