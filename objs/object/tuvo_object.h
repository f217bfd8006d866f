// The node of a scene: every camera, mesh, light, sound and placeholder that a scene holds is an Object of
// one kind. What is particular to a kind lies in the kind's own record; see tuvo_objectkind.h.
#pragma once

#include "objs/base/tuvo_ref.h"
#include "objs/lvm/tuvo_handler.h"
#include "objs/lvm/tuvo_variable.h"
#include "objs/math/tuvo_bounds.h"
#include "objs/object/tuvo_animation.h"
#include "objs/object/tuvo_transform.h"

#include <optional>

struct Bone;
struct ObjectGroup;
struct Constraint;
struct ObjectKind;
struct PhysicObject;
struct Scene;
struct Sensor;
struct btDbvtNode;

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
    kObjectSticky = 0x1,         // keeps its placement and bounds after the first update
    kObjectVisible = 0x2,        // what hangs on it isn't hidden with it
    kObjectSelected = 0x4,       // for tools, and to say what a navigation is built from
    kObjectMirror = 0x8,         // to set on what a negative scale turns inside out
    kObjectQuaternion = 0x20000, // the rotation is a quaternion, not Euler angles in degrees
    kObjectSpawned = 0x80000,    // made by a sequence at run time: not saved, not found by look-ups
    kObjectHeld = 0x400000,      // held by a sequence, which frees it: likewise, and nobody else may free it
    kObjectNew = 0x800000,       // on every object
    kObjectWaiting = 0x1000000,  // hidden, its body out of the World, until a particle carries it again
    kObjectWasSeen = 0x2000000,  // before it waited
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
    void *record = nullptr; // the kind's own; an empty's is the object itself
};

// What the bounds were last made from.
struct ObjectBox {
    enum Space : uint32_t { kUnknown, kScale, kShape, kRange } space = kUnknown;
    vec3 center, size;
    mat4 matrix;
};

// Where the tree of its scene has the object; see tuvo_scenetree.h.
struct TreePlace {
    btDbvtNode *leaf = nullptr; // null while it isn't in it
    uint32_t change = 0;        // in the tree's list of those that it has to look at, counted from 1
    uint32_t order = 0;         // grows along the scene's list of objects
};

// The fields that every update reads come first.
struct Object : Named {
    RefOf<Object> self; // every event refers to it
    uint32_t flags = kObjectNew;
    uint64_t scene_pass = 0;          // the latest update of its scene that came by, by number,
    uint64_t tree_pass = 0;           // and the latest of this object alone, or of one above it
    const ObjectKind *kind = nullptr; // the row of data.type
    ObjectData data;
    Object *root = nullptr;    // the parent
    Bone *root_bone = nullptr; // of the parent, when it hangs from one of its bones
    Handler handler;
    List<Object, uint16_t> attachments; // the children; the scene owns them like every object
    Transform transform;
    mat4 model_matrix = mat4_identity(); // the placement in the world, from the last update
    vec3 acceleration;                   // how far the last update moved it
    ObjectBox box;
    Bounds bounds;
    uint32_t seen = 0; // the latest drawing of its scene in which a layer saw it
    TreePlace tree_place;

    PhysicObject *physicobject = nullptr;
    List<Constraint> constraints; // see objs/constraint/tuvo_constraint.h

    Scene *scene = nullptr;
    ObjectGroup *group = nullptr; // of its scene
    uint32_t name_hash = 0;
    uint32_t renderlayer_mask = 0; // the layers that draw it share a bit with this
    uint16_t priority = 0;
    bool freed = false;      // gone for everybody; whoever is at work on it leaves it alone after an event
    bool is_loading = false; // a text that adds it to its scene isn't over: see tuvo_presence.h
    List<Variable, uint16_t> variables;
    List<Sensor> sensors;
    Animation animation;
};

// The kind that each record belongs to.
template <class Record> inline constexpr ObjectType object_type = {};
template <> inline constexpr ObjectType object_type<Object> = ObjectType::kEmpty;
template <> inline constexpr ObjectType object_type<struct Camera> = ObjectType::kCamera;
template <> inline constexpr ObjectType object_type<struct StaticMesh> = ObjectType::kStaticMesh;
template <> inline constexpr ObjectType object_type<struct DynamicMesh> = ObjectType::kDynamicMesh;
template <> inline constexpr ObjectType object_type<struct AdaptiveMesh> = ObjectType::kAdaptiveMesh;
template <> inline constexpr ObjectType object_type<struct SkeletalMesh> = ObjectType::kSkeletalMesh;
template <> inline constexpr ObjectType object_type<struct FracturedMesh> = ObjectType::kFracturedMesh;
template <> inline constexpr ObjectType object_type<struct SoundSource> = ObjectType::kSoundSource;
template <> inline constexpr ObjectType object_type<struct LightSource> = ObjectType::kLightSource;
template <> inline constexpr ObjectType object_type<struct Occluder> = ObjectType::kOccluder;
template <> inline constexpr ObjectType object_type<struct Text> = ObjectType::kText;
template <> inline constexpr ObjectType object_type<struct ParticleSystem> = ObjectType::kParticleSystem;
template <> inline constexpr ObjectType object_type<struct EnergyField> = ObjectType::kEnergyField;
template <> inline constexpr ObjectType object_type<struct Route> = ObjectType::kRoute;
template <> inline constexpr ObjectType object_type<struct Ray> = ObjectType::kRay;
template <> inline constexpr ObjectType object_type<struct Probe> = ObjectType::kProbe;
template <> inline constexpr ObjectType object_type<struct Region> = ObjectType::kRegion;

// The record of an object, or null when the object is of another kind: ObjectGetData<Camera>(object).
template <class Record> Record *ObjectGetData(const Object *object) {
    return object && object->data.type == object_type<Record> ? static_cast<Record *>(object->data.record)
                                                              : nullptr;
}

// Only scenes make objects. The text is "name" or "name@uid".
Object *ObjectNew(Scene *scene, const char *text, ObjectType type, int subkind);
// With its children. Null when it was freed; the object itself while a sequence holds it.
Object *ObjectFree(Object *object);
// To the nearest name that is free in its scene; new objects may share one.
void ObjectRename(Object *object, const char *name);
void ObjectRaise(Object *object, int event);    // on its Handler
bool ObjectIsBeingLoaded(const Object &object); // saved text sets it, before its first update

// Changes whenever an object leaves its place among others.
extern uint32_t object_moves;

// A new child, which stands at the world's origin. Null when there is no room for one more.
Object *ObjectAddAttachment(Object *object, const char *text, ObjectType type, int subkind);
Object *ObjectGetAttachment(const List<Object, uint16_t> &attachments, const char *name); // the last
bool ObjectRemoveAttachment(Object *object, Object *child); // frees it; null frees all children

// Both keep its placement in the world. Location, rotation and scale stay what they were. A bone of another
// object doesn't count.
bool ObjectAttach(Object *object, Object *parent, Bone *bone = nullptr); // in one scene, no loop, or false
bool ObjectDetach(Object *object); // location, rotation, scale still count from the parent: set all or none
bool ObjectDetectRootLoop(const Object *object, const Object *other); // is it the object or above it?

bool ObjectMoveToScene(Object *object, Scene *scene); // only one without a parent and attachments

PhysicObject *ObjectAddPhysics(Object *object); // the one that it has, or a new one
// False when there is none, and while a contact of its is being reported.
bool ObjectRemovePhysics(Object *object);
// After a change of the owner's transform: a body that isn't pushed in every update goes there too.
void PhysicObjectFollow(PhysicObject *physicobject);
std::optional<mat4> PhysicObjectTakeNews(PhysicObject *physicobject); // where it has gone since the last time
void PhysicObjectFree(PhysicObject *physicobject);
bool PhysicObjectIsSoft(const PhysicObject *physicobject); // it has its shape from the object's mesh
// Where forces have it, in the world. Null for one that lies where its object is placed.
const mat4 *PhysicObjectGetFreePlace(const PhysicObject *physicobject);

void ConstraintFree(Constraint *constraint);
bool ObjectIsConstrained(const Object &object); // by one that is enabled

Variable *ObjectAddVariable(Object *object, const char *text, VariableType type); // null when full
bool ObjectRemoveVariable(Object *object, Variable *variable);                    // null removes all
inline Variable *ObjectGetVariable(const Object &object, const char *key) {
    return ListFind(object.variables, key);
}
