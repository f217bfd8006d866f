#include "objs/object/tuvo_object.h"

#include "objs/lvm/tuvo_raise.h"
#include "objs/object/tuvo_bone.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_presence.h"

uint32_t object_moves;

ObjectKind &ObjectGetKind(ObjectType type) {
    for (ObjectKind &kind : object_kinds) {
        if (kind.type == type) return kind;
    }
    return object_kinds[0];
}

bool ObjectIsIncluded(const Object &object, uint32_t inclusion_mask, const char *filter) {
    if (!(object.kind->mask & inclusion_mask)) return false;
    bool keeps_matches = !(inclusion_mask & fNotEqual);
    return !filter || !*filter || utils_match_any(filter, object.name) == keeps_matches;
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
    object->handler.type = object->animation.type = uint32_t(kind.type);
    object->animation.object = object;
    AnmAddAnimation(&object->animation);
    return object;
}

void ObjectRename(Object *object, const char *name) {
    const Scene &scene = *object->scene;
    // Any number of objects may be called "5": the keys of two keypads.
    auto find = [&](const char *wanted) {
        uint32_t uid = UtilsKeyUid(wanted);
        return uid ? SceneFindObject(scene, uid) : SceneGetObject(scene, wanted);
    };
    utils_make_unique_name(object->name, name, find, scene.objects);
    object->name_hash = UtilsHash(object->name);
}

void ObjectRaise(Object *object, int event) {
    EventRaise(&object->handler, event, kThisObject, [&] { app_event.object = RefSelf(object); });
}

bool ObjectIsBeingLoaded(const Object &object) {
    return ObjectGetPresence(object) == Presence::kLoading && !(object.flags & kObjectCreated);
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

Object *ObjectGetAttachment(const List<Object, uint16_t> &attachments, const char *name) {
    for (size_t i = name ? attachments.count : 0; i-- > 0;) {
        if (attachments[i]->name_hash == UtilsHash(name)) return attachments[i];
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

bool ObjectAttach(Object *object, Object *parent, Bone *bone) {
    if (object->scene != parent->scene || ObjectDetectRootLoop(parent, object)) return false;
    if (object->root != parent && is_full(parent->attachments)) return false;
    mat4 place = ObjectFindOwnPlace(*object);
    ObjectDetach(object);
    ListAdd(&parent->attachments, object);
    ++object_moves;
    object->root = parent;
    if (bone && bone->skeletalmesh == ObjectGetData<SkeletalMesh>(parent)) {
        ListAdd(&bone->attachments, object);
        object->root_bone = bone;
    }
    // Below a parent that has shrunk to nothing, no matrix keeps the object where it is.
    mat4 basis = mat4_mul(mat4_inverse(ObjectFindRootMatrix(*object)), place);
    object->transform.basis_matrix = mat4_is_finite(basis) ? basis : place;
    return true;
}

bool ObjectDetach(Object *object) {
    if (!object->root) return false;
    mat4 place = ObjectFindOwnPlace(*object);
    Transform *own = &object->transform;
    bool is_ahead = ObjectFindPlace(*object) != object->model_matrix;
    own->is_taken = is_ahead && (own->is_taken || !own->is_ahead);
    own->is_ahead = is_ahead;
    if (Bone *bone = std::exchange(object->root_bone, nullptr)) ListSwapRemove(&bone->attachments, object);
    ListSwapRemove(&object->root->attachments, object);
    ++object_moves;
    object->root = nullptr;
    object->transform.basis_matrix = place;
    return true;
}

bool ObjectDetectRootLoop(const Object *object, const Object *other) {
    while (object && object != other) object = object->root;
    return object;
}

bool ObjectMoveToScene(Object *object, Scene *scene) {
    if (!scene || object->root || object->attachments.count) return false;
    if (scene == object->scene) { // to its end, with all that the object belongs to there
        SceneSetObjectIndex(scene, object, scene->objects.count - 1);
        return true;
    }
    ++object->scene->revision;
    AnimationMoveToScene(&object->animation, *object->scene, *scene);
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
