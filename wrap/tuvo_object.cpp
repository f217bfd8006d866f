#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_objectshape.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/object/tuvo_scenetree.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "objs/sensor/tuvo_sensor.h"
#include "wrap/tuvo_adders.h"
#include "wrap/tuvo_constraints.h"
#include "wrap/tuvo_transform.h"
#include "wrap/tuvo_variableaccess.h"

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
using Sensors = Listed<&Object::sensors>;
using Variables = VariableAccess<Object>;

static const char *get_name(Object *object) { return object->name; }

static bool attach(Object *object, Object *parent, Bone *bone) {
    return parent ? ObjectAttach(object, parent, bone) : ObjectDetach(object);
}

// Who reads it may write into it.
static ScriptMember model_matrix() {
    ScriptMember row = script_with_setter(view("model_matrix", &Object::model_matrix), ObjectSetModel);
    row.read = [](const ScriptAccessCall &call) {
        ObjectReportPlace(static_cast<Object *>(call.record));
        script_push_part(call, &call.field<mat4>());
    };
    return row.expects("mat4 *");
}

static constexpr uint32_t kPassing = kObjectGridViewer | kObjectCreated | kObjectDetachFirst | kObjectRemoved;

static const std::vector<ScriptMember> kOwn = Adders::add_methods(Variables::add_accessors(
    {
        flags("flags", &Object::flags).saved_without(kPassing, kObjectNew),
        number("priority", &Object::priority).saved(),
        flags("renderlayer_mask", &Object::renderlayer_mask).saved(),
        view("bounds", &Object::bounds, kReadOnly).saved(),
        reference("scene", &Object::scene),
        reference("physicobject", &Object::physicobject),
        reference("group", &Object::group),
        reference("root", &Object::root),
        reference("root_bone", &Object::root_bone),
        view("data", &Object::data, kReadOnly),
        view("handler", &Object::handler, kReadOnly),
        view("animation", &Object::animation, kReadOnly),
        count("attachment_count", &Object::attachments),
        count("variable_count", &Object::variables),
        count("sensor_count", &Object::sensors),
        copy("acceleration", &Object::acceleration),
        property("name", "char *", get_name, ObjectRename),
        bit<kObjectSticky>("sticky", &Object::flags),
        bit<kObjectVisible>("visible", &Object::flags),
        bit<kObjectSelected>("selected", &Object::flags),
        bit<kObjectMirror>("mirror", &Object::flags),
        transform_part<&Transform::location, Object, ObjectUpdateBasis, ObjectCatchUp>("location",
                                                                                       "object_location"),
        transform_part<&Transform::rotation, Object, ObjectUpdateBasis, ObjectCatchUp>("rotation",
                                                                                       "object_rotation"),
        transform_part<&Transform::scale, Object, ObjectUpdateBasis, ObjectCatchUp>("scale", "object_scale"),
        script_with_setter(view("basis_matrix", at(&Object::transform, &Transform::basis_matrix)),
                           ObjectSetBasis)
            .expects("mat4 *"),
        model_matrix(),
        number("uid", &Object::uid, kReadOnly),

        method("MoveToScene", ObjectMoveToScene),
        method("AddAttachment", ObjectAddAttachment).expects(",ObjectType const,int const"),
        method("AddAdaptiveMesh", Adders::add<AdaptiveMesh>),
        method("AddRegion", Adders::add_typed<Region>).expects(",CollisionBounds const"),
        method(
            "GetAttachment",
            [](Object *object, const char *name) { return ObjectGetAttachment(object->attachments, name); }),
        method("GetAttachmentAt", Attachments::get),
        method("GetAttachmentIndex", Attachments::index),
        method("RemoveAttachment", ObjectRemoveAttachment),
        method("RemoveAttachmentAt", Attachments::remove<ObjectRemoveAttachment>),
        method("SwapAttachments", Attachments::swap),
        method("AddPhysics", ObjectAddPhysics),
        method("RemovePhysics", ObjectRemovePhysics),
        method("AddVariable", ObjectAddVariable).expects(",VariableType const"),
        method("GetVariable", ObjectGetVariable),
        method("GetVariableIndex", Variables::index),
        method("GetVariableAt", Variables::get),
        method("RemoveVariable", ObjectRemoveVariable),
        method("RemoveVariableAt", Variables::remove<ObjectRemoveVariable>),
        method("AddSensor", ObjectAddSensor),
        method("GetSensor", Sensors::find),
        method("GetSensorAt", Sensors::get),
        method("GetSensorIndex", Sensors::index),
        method("SetSensorIndex", Sensors::set_index).expects(",unsigned char const"),
        method("RemoveSensor", ObjectRemoveSensor),
        method("RemoveSensorAt", Sensors::remove<ObjectRemoveSensor>),
        method("SwapSensors", Sensors::swap),
        method("DetectRootLoop", ObjectDetectRootLoop),
        method("Attach", attach),
        method("Detach", ObjectDetach),
        method("Duplicate", ObjectDuplicate).expects("int const"),
        method("Update", [](Object *object, bool with_physics,
                            bool with_bounds) { ObjectUpdate(object, with_bounds, with_physics); }),
        // Gives whether colliders have to follow the bounds.
        method("UpdateBounds",
               [](Object *object, bool, bool) {
                   ObjectUpdateBounds(object);
                   return object->physicobject != nullptr;
               }),
        method("Convert", ObjectConvert).expects("ObjectType const"),
    },
    {
        method("GetVariableQuat", Variables::get_value<quat>),
        method("SetVariableQuat", Variables::set_value<quat>),
        method("GetVariableString", Variables::get_string),
        method("SetVariableString", Variables::set_string),
    }));

static const std::vector<ScriptMember> kObject =
    add_constraints<Object, ObjectAddConstraint, ObjectRemoveConstraint>(kOwn);

static const ScriptClass kClasses[] = {
    script_class<Object>("Object", kObject),
    script_class<ObjectData>("ObjectData", kObjectData),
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
