// The node of a scene: every camera, mesh, light, sound and placeholder that a scene holds is an Object of
// one kind. What is particular to a kind lies in the kind's own record; the table of kinds says how to make,
// free, measure and save it, and a module that owns a kind fills its row.
#pragma once

#include "objs/lvm/tuvo_handler.h"
#include "objs/lvm/tuvo_variable.h"
#include "objs/math/tuvo_bounds.h"
#include "objs/object/tuvo_transform.h"

struct Scene;
struct Object;
struct ScriptType;

// Three letters, the first in the lowest byte.
constexpr uint32_t ObjectCode(const char (&letters)[4]) {
    return uint32_t(letters[0]) | uint32_t(letters[1]) << 8 | uint32_t(letters[2]) << 16;
}

enum class ObjectType : uint32_t {
    kEmpty = ObjectCode("emp"),
    kCamera = ObjectCode("cam"),
    kStaticMesh = ObjectCode("stm"),
    kDynamicMesh = ObjectCode("dym"),
    kAdaptiveMesh = ObjectCode("adm"),
    kSkeletalMesh = ObjectCode("skm"),
    kFracturedMesh = ObjectCode("frm"),
    kSoundSource = ObjectCode("snd"),
    kLightSource = ObjectCode("lit"),
    kOccluder = ObjectCode("occ"),
    kText = ObjectCode("txt"),
    kParticleSystem = ObjectCode("psy"),
    kEnergyField = ObjectCode("efd"),
    kRoute = ObjectCode("rot"),
    kRay = ObjectCode("ray"),
    kProbe = ObjectCode("prb"),
    kRegion = ObjectCode("rgn"),
};

enum ObjectFlag : uint32_t {
    kObjectSticky = 0x1, // keeps its placement and bounds after the first update
    kObjectVisible = 0x2,
    kObjectSelected = 0x4,
    kObjectMirror = 0x8,
    kObjectQuaternion = 0x20000, // the rotation is a quaternion, not Euler angles in degrees
    kObjectSpawned = 0x80000,    // made by a sequence at run time: not saved, not found by look-ups
    kObjectHeld = 0x400000,      // held by a sequence, which frees it: likewise, and nobody else may free it
    kObjectNew = 0x800000,       // on every object
    kObjectKeepData = 0x4000000, // the meshes that it is given keep their data in memory
    kObjectSkipDraw = 0x8000000, // set by a script while the object is about to be drawn
    kObjectGridViewer = 0x10000000,  // an object grid loads what is near it
    kObjectCreated = 0x20000000,     // its first update has run; before that it isn't drawn
    kObjectDetachFirst = 0x40000000, // its removal leaves its children in the scene
    kObjectRemoved = 0x80000000,     // freed at the scene's next purge
};

struct ObjectData {
    ObjectType type = ObjectType::kEmpty;
    int32_t subkind = 0;    // what it means is the kind's matter: a lens type, a light type
    void *record = nullptr; // the kind's own; none for an empty
};

struct Object : Named {
    Scene *scene = nullptr;
    uint32_t name_hash = 0;
    uint32_t flags = kObjectNew;
    ObjectData data;
    uint32_t renderlayer_mask = 0; // the layers that draw it share a bit with this
    uint16_t priority = 0;
    Transform transform;
    mat4 model_matrix = mat4_identity(); // the placement in the world, from the last update
    vec3 acceleration;                   // how far that update moved it
    Object *root = nullptr;              // the parent
    List<Object, uint16_t> attachments;  // the children; the scene owns them like every object
    Bounds bounds;
    List<Variable, uint16_t> variables;
    Handler handler;
};

// One row a kind. What is null is not built yet, or the kind needs nothing there.
struct ObjectKind {
    ObjectType type;
    const char *name;   // of the enumeration's member, "kCamera"
    const char *member; // of the object's data in scripts, "camera"
    const char *local;  // its name in saved text, "cam"
    bool is_geometry;   // drawn by its shape, so clipped by its box
    const ScriptType *script_type = nullptr;

    void *(*make)(Object *object,
                  int subkind) = nullptr; // stores the subkind in the object when it keeps one
    void (*free)(void *record) = nullptr;
    // Measures the object; false when its shape didn't change. Null measures the scale as a box.
    bool (*update_bounds)(Object *object, void *record, bool full_update) = nullptr;
    void (*update)(Object *object, void *record) = nullptr; // every frame, after the bounds
    void (*write)(const Object &object, const void *record, LuaText *text) = nullptr; // into its local
};

inline constexpr int kObjectKindCount = 17;
extern ObjectKind object_kinds[kObjectKindCount];

ObjectKind &ObjectGetKind(ObjectType type); // the empty's for a code that is no kind
inline ObjectKind &ObjectGetKind(const Object &object) { return ObjectGetKind(object.data.type); }

// The kind's record of an object, or null when the object is of another kind: ObjectGetData<Camera>(object).
template <class Record> inline constexpr ObjectType object_type = {};
template <> inline constexpr ObjectType object_type<struct Camera> = ObjectType::kCamera;
template <> inline constexpr ObjectType object_type<struct LightSource> = ObjectType::kLightSource;
template <> inline constexpr ObjectType object_type<struct StaticMesh> = ObjectType::kStaticMesh;

template <class Record> Record *ObjectGetData(const Object *object) {
    return object && object->data.type == object_type<Record> ? static_cast<Record *>(object->data.record)
                                                              : nullptr;
}
