#include "objs/object/tuvo_object.h"

#include "objs/scene/tuvo_scene.h"

#include <utility>

static void *make_empty(Object *object, int) { return object; }

constinit ObjectKind object_kinds[kObjectKindCount] = {
    {ObjectType::kEmpty, "kEmpty", "empty", nullptr, nullptr, 0x1, false, make_empty},
    {ObjectType::kCamera, "kCamera", "camera", "lens_type", "cam", 0x2, false},
    {ObjectType::kStaticMesh, "kStaticMesh", "staticmesh", nullptr, "msh", 0x4, true},
    {ObjectType::kDynamicMesh, "kDynamicMesh", "dynamicmesh", nullptr, "msh", 0x10, true},
    {ObjectType::kAdaptiveMesh, "kAdaptiveMesh", "adaptivemesh", nullptr, "msh", 0x8, true},
    {ObjectType::kSkeletalMesh, "kSkeletalMesh", "skeletalmesh", nullptr, "msh", 0x20, true},
    {ObjectType::kFracturedMesh, "kFracturedMesh", "fracturedmesh", nullptr, "msh", 0x40, true},
    {ObjectType::kSoundSource, "kSoundSource", "soundsource", "speaker_type", "snd", 0x80, false},
    {ObjectType::kLightSource, "kLightSource", "lightsource", "light_type", "lgt", 0x100, false},
    {ObjectType::kOccluder, "kOccluder", "occluder", nullptr, "occ", 0x20000, true},
    {ObjectType::kText, "kText", "text", nullptr, "txt", 0x200, true},
    {ObjectType::kParticleSystem, "kParticleSystem", "particlesystem", "system_type", "psy", 0x400, false},
    {ObjectType::kEnergyField, "kEnergyField", "energyfield", "field_type", "efd", 0x1000, false},
    {ObjectType::kRoute, "kRoute", "route", "route_type", "rot", 0x2000, false},
    {ObjectType::kRay, "kRay", "ray", "ray_type", "ray", 0x4000, false},
    {ObjectType::kProbe, "kProbe", "probe", "probe_type", "prb", 0x8000, false},
    {ObjectType::kRegion, "kRegion", "region", nullptr, "rgn", 0x10000, false},
};

ObjectKind &ObjectGetKind(ObjectType type) {
    for (ObjectKind &kind : object_kinds) {
        if (kind.type == type) return kind;
    }
    return object_kinds[0];
}

Object *ObjectNew(Scene *scene, const char *text, ObjectType type, int subkind) {
    Object *object = new Object;
    object->scene = scene;
    utils_parse_name_uid(object, text);
    if (!object->uid) object->uid = UtilsNewUid(); // its children are saved with it
    object->name_hash = UtilsHash(object->name);

    const ObjectKind &kind = ObjectGetKind(type);
    object->kind = &kind;
    object->data.type = kind.type;
    object->data.record = kind.make ? kind.make(object, subkind) : nullptr;
    object->bounds.clip_precision = kind.is_geometry ? kMedium : kLow;
    object->handler.type = uint32_t(kind.type);
    return object;
}

static void free_child(Object *object, size_t index) {
    Object *child = object->attachments[index];
    ObjectFree(child);
    // A sequence holds it, or a script in its last event frees this object.
    if (child->root == object) ObjectDetach(child);
}

static void silence(Object *object) {
    ++object->handler.hold;
    for (Object *child : object->attachments) silence(child);
}

static void free_children(Object *object) {
    List<Object, uint16_t> &children = object->attachments;
    for (size_t i = children.count; i-- > 0;) {
        if (i < children.count) free_child(object, i);
    }
    // Scripts that answer each end with a new child would go on for ever.
    while (children.count) {
        silence(children[0]);
        free_child(object, 0);
    }
    ListClear(&children);
}

Object *ObjectFree(Object *object) {
    if (object->flags & kObjectHeld) return object;
    if (std::exchange(object->freed, true)) return nullptr; // its last event may ask for it once more
    RefHold hold;
    ObjectRaise(object, kOnDestroy);
    free_children(object); // whose last events still find it whole

    LvmInvalidate(object);
    ObjectRemoveVariable(object, nullptr);
    ListClear(&object->variables);
    scene_release_object(object);
    ObjectDetach(object);
    if (object->kind->free) object->kind->free(object->data.record);
    HandlerClear(&object->handler);
    RefRetire(object);
    return nullptr;
}

void ObjectRename(Object *object, const char *name) {
    const Scene &scene = *object->scene;
    utils_make_unique_name(
        object->name, name, [&](const char *wanted) { return SceneGetObject(scene, wanted); }, scene.objects);
    object->name_hash = UtilsHash(object->name);
}

void ObjectRaise(Object *object, int event) {
    EventRaise raise{&object->handler, event, kThisObject};
    if (!raise) return;
    app_event.object = object;
    raise.dispatch();
    app_event.object = nullptr;
}

static bool is_full(const List<Object, uint16_t> &list) { return list.count == UINT16_MAX; }

Object *ObjectAddAttachment(Object *object, const char *text, ObjectType type, int subkind) {
    if (is_full(object->attachments)) return nullptr;
    RefHold hold;
    Object *child = SceneAddObject(object->scene, text, type, subkind);
    if (!child) return nullptr;
    ObjectAttach(child, object);
    child->renderlayer_mask = object->renderlayer_mask;
    return child;
}

Object *ObjectGetAttachment(const Object &object, uint32_t name_hash) {
    for (size_t i = object.attachments.count; i-- > 0;) {
        if (object.attachments[i]->name_hash == name_hash) return object.attachments[i];
    }
    return nullptr;
}

bool ObjectRemoveAttachment(Object *object, Object *child) {
    if (child) return child->root == object && !ObjectFree(child);
    RefHold hold;
    for (size_t i = object->attachments.count; i-- > 0;) {
        if (i < object->attachments.count) ObjectFree(object->attachments[i]);
    }
    return true;
}

static bool is_finite(mat4 m) { return (m.r0 + m.r1 + m.r2 + m.r3) * 0 == vec4{}; }

bool ObjectAttach(Object *object, Object *parent) {
    if (object->scene != parent->scene || ObjectDetectRootLoop(parent, object)) return false;
    if (object->root != parent && is_full(parent->attachments)) return false;
    ObjectDetach(object);
    ListAdd(&parent->attachments, object);
    object->root = parent;
    // Below a parent that has shrunk to nothing, no matrix keeps the object where it is.
    mat4 basis = mat4_mul(mat4_inverse(parent->model_matrix), object->model_matrix);
    object->transform.basis_matrix = is_finite(basis) ? basis : object->model_matrix;
    return true;
}

bool ObjectDetach(Object *object) {
    if (!object->root) return false;
    ListSwapRemove(&object->root->attachments, object);
    object->root = nullptr;
    object->transform.basis_matrix = object->model_matrix;
    return true;
}

bool ObjectDetectRootLoop(const Object *object, const Object *other) {
    while (object && object != other) object = object->root;
    return object;
}

bool ObjectMoveToScene(Object *object, Scene *scene) {
    if (!scene || object->root || object->attachments.count) return false;
    ++object->scene->revision;
    scene_release_object(object);
    scene_take_object(scene, object);
    return true;
}

Variable *ObjectAddVariable(Object *object, const char *text, VariableType type) {
    return VariableAdd(&object->variables, text, type);
}

bool ObjectRemoveVariable(Object *object, Variable *variable) {
    return ListFree(&object->variables, variable, VariableFree);
}
