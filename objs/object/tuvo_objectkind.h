// The kinds of object. A kind is one row of a table, which is written out where all that it names is known,
// in objs/scene/tuvo_objectkinds.cpp.
#pragma once

#include "objs/base/tuvo_luatext.h"
#include "objs/object/tuvo_object.h"

#include <optional>

struct Camera;
struct DrawCall;
struct Geometry;
struct GeometryLOD;
struct Material;
struct MaterialSlot;
struct Mesh;

// Bits of inclusion masks, beside those of the kinds.
enum InclusionMask : uint32_t {
    fMeshes = 0x7c,     // all kinds that show one
    fParticles = 0x800, // of particle systems
    fFastOcclusion = 0x40000,
    fNotEqual = 0x40000000, // the name filter keeps what it doesn't match
};

// One of the geometries that an object shows at a level of detail. There is none when geometry is null.
struct ShownPart {
    Geometry *geometry = nullptr;
    uint8_t level = 0; // of the geometry's own
    const GeometryLOD *lod = nullptr;
    uint32_t vertex_buffer = 0;   // OpenGL's, 0 until it is drawn
    const mat4 *matrix = nullptr; // its placement in the world; null for the object's
    bool world_normals = false;   // its vertices' normals are the world's
};

// The mesh that an object stands for, whatever shows it, with its materials: what stays when the object
// becomes one of another kind.
struct ObjectShape {
    Mesh *mesh = nullptr;
    const std::vector<MaterialSlot> *materials = nullptr; // null when it can't become another kind
};

// What is null the kind doesn't need. Every function takes the kind's record.
struct ObjectKind {
    ObjectType type;
    const char *name;              // of the enumeration's member, "kCamera"
    const char *member;            // of the object's data in scripts, "camera"
    const char *subkind = nullptr; // likewise of its subkind, "lens_type"; null for kinds without one
    const char *local = nullptr;   // what saved text calls the record, "cam"
    uint32_t mask;                 // its bit in inclusion masks
    bool is_geometry = false;      // drawn by its shape, so clipped by its box
    bool is_hit_by_bounds = true;  // by rays and picks, rather than by the triangles of what it shows

    void *(*make)(Object *object, int subkind) = nullptr; // the subkind goes where the kind keeps it
    void (*free)(void *record) = nullptr;
    void (*leave_scene)(void *record) = nullptr; // out of what the scene keeps of the kind
    // Calls one of the three functions that set an object's bounds. Null takes its scale as a box.
    void (*update_bounds)(void *record, Object *object) = nullptr;
    void (*update)(void *record) = nullptr;               // in every frame, even while it is hidden
    void (*hide)(void *record) = nullptr;                 // in each frame in which its object is hidden
    void (*write)(void *record, LuaText *text) = nullptr; // into its local
    void (*begin)(void *record) = nullptr;                // once its scene is shown: time begins there

    // What it shows at each level of detail, counted from the finest: geometries, mostly one, and for each of
    // their primitives a material that depends on the render layer's key.
    int (*count_lods)(void *record) = nullptr;
    int (*select_lod)(void *record, const Camera &camera) = nullptr; // -1 when there is nothing to be seen
    size_t (*count_parts)(void *record, int lod) = nullptr;          // null for one
    ShownPart (*get_part)(void *record, int lod, size_t part) = nullptr;
    void (*bind_part)(void *record, int lod, size_t part) = nullptr; // in OpenGL; may run side files
    Material *(*get_material)(void *record, int lod, size_t part, uint32_t key, size_t primitive) = nullptr;
    // The level of which rays meet the parts, whatever is shown; -1, as for null, for one that is shown.
    int (*get_hit_lod)(void *record) = nullptr;
    // In the world, of what rays meet in the place of its geometries, or of those parts when they don't look
    // closely; none for a part that they pass.
    std::optional<LocalBounds> (*get_box)(void *record, size_t part) = nullptr;
    // Once it is known to be in view, before the layer draws anything.
    void (*prepare)(void *record, const Camera &camera) = nullptr;
    // In the place of its parts, for what is no geometry.
    void (*draw)(void *record, const DrawCall &call) = nullptr;
    // Puts the object's own shape in the place of the packed vertices, until the next object does so. False
    // when it shows its geometries as they are, like all objects for null.
    bool (*deform)(void *record) = nullptr;

    ObjectShape (*get_shape)(void *record) = nullptr;
    void (*set_shape)(void *record, const ObjectShape &shape) = nullptr; // of a new record
};

inline constexpr int kObjectKindCount = 17;
extern ObjectKind object_kinds[kObjectKindCount];

ObjectKind &ObjectGetKind(ObjectType type); // the empty's for a code that is no kind

// Whether the mask has its kind, and the filter, where it isn't empty, its name.
bool ObjectIsIncluded(const Object &object, uint32_t inclusion_mask, const char *filter);

inline int ObjectCountLODs(const Object &object) {
    return object.kind->count_lods ? object.kind->count_lods(object.data.record) : 0;
}
inline int ObjectSelectLOD(const Object &object, const Camera &camera) {
    return object.kind->select_lod ? object.kind->select_lod(object.data.record, camera) : -1;
}
inline size_t ObjectCountParts(const Object &object, int lod) {
    return object.kind->count_parts ? object.kind->count_parts(object.data.record, lod) : 1;
}
inline ShownPart ObjectGetPart(const Object &object, int lod, size_t part) {
    return object.kind->get_part ? object.kind->get_part(object.data.record, lod, part) : ShownPart();
}
