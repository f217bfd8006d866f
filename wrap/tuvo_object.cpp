#include "objs/object/tuvo_objectshape.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/object/tuvo_objectupdate.h"
#include "wrap/tuvo_adders.h"
#include "wrap/tuvo_listed.h"
#include "wrap/tuvo_transform.h"

struct Bone;

template <class Record> static ScriptMember record_of_kind() {
    return property(
        ObjectGetKind(object_type<Record>).member, +[](ObjectData *data) {
            return data->type == object_type<Record> ? static_cast<Record *>(data->record) : nullptr;
        });
}

template <class Record> static ScriptMember subkind_of() {
    return property(
        ObjectGetKind(object_type<Record>).subkind,
        +[](ObjectData *data) { return data->type == object_type<Record> ? data->subkind : -1; });
}

static const ScriptMember kObjectData[] = {
    number("type", &ObjectData::type, kReadOnly),
    subkind_of<Camera>(),
    subkind_of<SoundSource>(),
    subkind_of<LightSource>(),
    subkind_of<ParticleSystem>(),
    subkind_of<EnergyField>(),
    subkind_of<Route>(),
    subkind_of<Ray>(),
    subkind_of<Probe>(),
    record_of_kind<Object>(),
    record_of_kind<Camera>(),
    record_of_kind<StaticMesh>(),
    record_of_kind<DynamicMesh>(),
    record_of_kind<AdaptiveMesh>(),
    record_of_kind<SkeletalMesh>(),
    record_of_kind<FracturedMesh>(),
    record_of_kind<SoundSource>(),
    record_of_kind<LightSource>(),
    record_of_kind<Occluder>(),
    record_of_kind<Text>(),
    record_of_kind<ParticleSystem>(),
    record_of_kind<EnergyField>(),
    record_of_kind<Route>(),
    record_of_kind<Ray>(),
    record_of_kind<Probe>(),
    record_of_kind<Region>(),
};

using Adders = ObjectAdders<ObjectAddAttachment>;
using Attachments = Listed<&Object::attachments>;
using Variables = Listed<&Object::variables>;

template <auto Field, VariableType... Types> static auto get_value(Object *object, const char *key) {
    using Value = std::remove_reference_t<decltype(std::declval<Variable &>().*Field)>;
    const Variable *variable = ObjectGetVariable(*object, key);
    if (variable && ((variable->type == Types) || ...)) return variable->*Field;
    return std::bit_cast<Value>(std::array<char, sizeof(Value)>{});
}

template <auto Field, VariableType Type, class Value>
static bool set_value(Object *object, const char *key, Value value) {
    Variable *variable = ObjectGetVariable(*object, key);
    if (!variable || variable->type != Type) return false;
    variable->*Field = value;
    return true;
}

static const char *get_string(Object *object, const char *key) {
    const Variable *variable = ObjectGetVariable(*object, key);
    return variable ? variable->_string : nullptr;
}

static bool set_string(Object *object, const char *key, const char *value) {
    Variable *variable = ObjectGetVariable(*object, key);
    if (!variable || variable->type != VariableType::kString) return false;
    VariableSetString(variable, value);
    return true;
}

using Location = TransformView<Object, vec3, &Transform::location, ObjectUpdateBasis>;
using Rotation = TransformView<Object, vec4, &Transform::rotation, ObjectUpdateBasis>;
using Scale = TransformView<Object, vec3, &Transform::scale, ObjectUpdateBasis>;

static const char *get_name(Object *object) { return object->name; }

static bool attach(Object *object, Object *parent, Bone *) {
    return parent ? ObjectAttach(object, parent) : ObjectDetach(object);
}

static const std::vector<ScriptMember> kObject = Adders::add_methods({
    reference("scene", &Object::scene),
    reference("root", &Object::root),
    view("data", &Object::data, kReadOnly),
    view("handler", &Object::handler, kReadOnly),
    view("bounds", &Object::bounds, kReadOnly),
    count("attachment_count", &Object::attachments),
    count("variable_count", &Object::variables),
    number("priority", &Object::priority),
    copy("acceleration", &Object::acceleration),
    property("name", "char *", get_name, ObjectRename),
    flags("flags", &Object::flags),
    flags("renderlayer_mask", &Object::renderlayer_mask),
    bit<kObjectSticky>("sticky", &Object::flags),
    bit<kObjectVisible>("visible", &Object::flags),
    bit<kObjectSelected>("selected", &Object::flags),
    bit<kObjectMirror>("mirror", &Object::flags),
    Location::member("location"),
    Rotation::member("rotation"),
    Scale::member("scale"),
    script_with_setter(view("basis_matrix", at(&Object::transform, &Transform::basis_matrix)), ObjectSetBasis)
        .expects("mat4 *"),
    view("model_matrix", &Object::model_matrix),
    number("uid", &Object::uid, kReadOnly),

    method("MoveToScene", ObjectMoveToScene),
    method("AddAttachment", ObjectAddAttachment).expects(",ObjectType const,int const"),
    method("AddAdaptiveMesh", Adders::add<AdaptiveMesh>),
    method("AddRegion", Adders::add_typed<Region>).expects(",CollisionBounds const"),
    method("GetAttachment",
           [](Object *object, const char *name) {
               return name ? ObjectGetAttachment(*object, UtilsHash(name)) : nullptr;
           }),
    method("GetAttachmentAt", Attachments::get),
    method("GetAttachmentIndex", Attachments::index),
    method("RemoveAttachment", ObjectRemoveAttachment),
    method("RemoveAttachmentAt", Attachments::remove<ObjectRemoveAttachment>),
    method("SwapAttachments", Attachments::swap),
    method("AddVariable", ObjectAddVariable).expects(",VariableType const"),
    method("GetVariable", ObjectGetVariable),
    method("GetVariableIndex", Variables::index),
    method("GetVariableAt", Variables::get),
    method("RemoveVariable", ObjectRemoveVariable),
    method("RemoveVariableAt", Variables::remove<ObjectRemoveVariable>),
    method("DetectRootLoop", ObjectDetectRootLoop),
    method("Attach", attach),
    method("Detach", ObjectDetach),
    method("Duplicate", ObjectDuplicate).expects("int const"),
    method("Update", [](Object *object, bool, bool with_bounds) { ObjectUpdate(object, with_bounds); }),
    // Gives whether colliders have to follow the bounds.
    method("UpdateBounds",
           [](Object *object, bool, bool full_update) {
               ObjectUpdateBounds(object, full_update);
               return false;
           }),
    method("Convert", ObjectConvert).expects("ObjectType const"),
    method("GetVariableBool", get_value<&Variable::_bool, VariableType::kBool>),
    method("SetVariableBool", set_value<&Variable::_bool, VariableType::kBool, bool>).expects(",bool const"),
    method("GetVariableInt", get_value<&Variable::_int, VariableType::kInt>),
    method("SetVariableInt", set_value<&Variable::_int, VariableType::kInt, int>).expects(",int const"),
    method("GetVariableFloat", get_value<&Variable::_float, VariableType::kFloat>),
    method("SetVariableFloat", set_value<&Variable::_float, VariableType::kFloat, float>)
        .expects(",float const"),
    method("GetVariableVec2", get_value<&Variable::_vec2, VariableType::kVec2>),
    method("SetVariableVec2", set_value<&Variable::_vec2, VariableType::kVec2, vec2>),
    method("GetVariableVec3", get_value<&Variable::_vec3, VariableType::kVec3>),
    method("SetVariableVec3", set_value<&Variable::_vec3, VariableType::kVec3, vec3>),
    method("GetVariableVec4", get_value<&Variable::_vec4, VariableType::kVec4, VariableType::kColor>),
    method("SetVariableVec4", set_value<&Variable::_vec4, VariableType::kVec4, vec4>),
    method("GetVariableQuat", get_value<&Variable::_quat, VariableType::kQuat>),
    method("SetVariableQuat", set_value<&Variable::_quat, VariableType::kQuat, quat>),
    method("GetVariableString", get_string),
    method("SetVariableString", set_string),
});

static const ScriptClass kClasses[] = {
    script_class<Object>("Object", kObject),
    script_class<ObjectData>("ObjectData", kObjectData),
    Location::info("object_location"),
    Rotation::info("object_rotation"),
    Scale::info("object_scale"),
};

static const ScriptConstant kObjectSaveFlags[] = {
    {"fRename", fRename},
    {"fData", fData},
    {"fRoot", fRoot},
    {"fHandler", fHandler},
    {"fAttachments", fAttachments},
    {"fAnimations", fAnimations},
    {"fVariables", fVariables},
    {"fObjectGroup", fObjectGroup},
    {"fSoundGroup", fSoundGroup},
    {"fConstraints", fConstraints},
    {"fSensors", fSensors},
    {"fBoneConstraints", fBoneConstraints},
    {"fPhysicsData", fPhysicsData},
    {"fPhysicsConstraints", fPhysicsConstraints},
};

static std::span<const ScriptConstant> object_types() {
    static ScriptConstant constants[kObjectKindCount];
    for (int i = 0; i < kObjectKindCount; ++i) {
        constants[i] = {object_kinds[i].name, int32_t(object_kinds[i].type)};
    }
    return constants;
}

static const ScriptGroup kGroups[] = {
    {"_kObjectSaveFlags", "ObjectSaveFlags", kObjectSaveFlags},
    {"_kObjectType", "ObjectType", object_types()},
};

extern const ScriptModule kObjectModule = {.name = "Object", .classes = kClasses, .groups = kGroups};
