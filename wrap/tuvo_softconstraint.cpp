#include "objs/physics/tuvo_softconstraint.h"
#include "objs/bind/tuvo_bind.h"

static bool is_angular(const SoftConstraint &constraint) { return constraint.data.type == kAngularJoint; }

static const ScriptMember kSoftConstraint[] = {
    reference("softbodyA", &SoftConstraint::softbodyA),
    view("data", &SoftConstraint::data, kReadOnly),
    property(
        "name", "char *", +[](SoftConstraint *c) -> const char * { return c->name; }, SoftConstraintSetName),
    property(
        "enabled", "bool", +[](SoftConstraint *c) { return SoftConstraintGetEnabled(c); },
        SoftConstraintSetEnabled),
    number("draw_size", &SoftConstraint::draw_size),
    property(
        "pivotA", +[](SoftConstraint *c) { return is_angular(*c) ? vec3() : c->pivotA; }),
    property(
        "axisA", +[](SoftConstraint *c) { return is_angular(*c) ? c->pivotA : vec3(); }),
    number("uid", &SoftConstraint::uid, kReadOnly),
    method("Build", SoftConstraintBuild),
};

template <class Record> static ScriptMember record_of_kind(const char *name) {
    return property(
        name, +[](SoftConstraintData *data) {
            return data->type == Record::kType ? static_cast<Record *>(data->record) : nullptr;
        });
}

static const ScriptMember kSoftConstraintData[] = {
    number("type", &SoftConstraintData::type, kReadOnly),
    record_of_kind<PinConstraint>("pinconstraint"),
    record_of_kind<AnchorConstraint>("anchorconstraint"),
    record_of_kind<LinearJointConstraint>("linearjointconstraint"),
    record_of_kind<AngularJointConstraint>("angularjointconstraint"),
};

static const ScriptMember kNodeInfo[] = {
    copy("location", &NodeInfo::location, kReadOnly),
    copy("normal", &NodeInfo::normal, kReadOnly),
    copy("linear_velocity", &NodeInfo::linear_velocity, kReadOnly),
    copy("force", &NodeInfo::force, kReadOnly),
    number("mass", &NodeInfo::mass, kReadOnly),
};

static const ScriptConstant kTypes[] = {
    {"kPin", kPin},
    {"kAnchor", kAnchor},
    {"kLinearJoint", kLinearJoint},
    {"kAngularJoint", kAngularJoint},
};

static const ScriptGroup kGroups[] = {{"_kSoftConstraintType", "SoftConstraintType", kTypes}};
static const ScriptClass kClasses[] = {
    script_class<SoftConstraint>("SoftConstraint", kSoftConstraint),
    script_class<SoftConstraintData>("SoftConstraintData", kSoftConstraintData),
    script_class<NodeInfo>("NodeInfo", kNodeInfo),
};

extern const ScriptModule kSoftConstraintModule = {
    .name = "SoftConstraint", .classes = kClasses, .groups = kGroups};
