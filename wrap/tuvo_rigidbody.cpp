#include "objs/physics/tuvo_rigidbody.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/physics/tuvo_rigidconstraint.h"
#include "wrap/tuvo_listed.h"

using Constraints = Listed<&RigidBody::constraints>;

// A vector that Bullet's body is told of together with the other settings.
template <auto Field> static ScriptMember setting(const char *name, const char *view_name) {
    auto set = [](RigidBody *rigidbody, vec3 value) {
        rigidbody->*Field = value;
        RigidBodyApplySettings(rigidbody);
    };
    return live(name, view_name, Field, +set);
}

// A vector of the body's motion. Like every live member it knows how far into its record it lies; here that
// is Bullet's body. What scripts write into one number of it stays there, so forces add up as they do for a
// whole vector.
template <auto Find, auto Set> static ScriptMember motion(const char *name, const char *view_name) {
    ScriptMember row = live(name, view_name, ScriptPath<vec3>{rigidbody_offset(Find)}, Set);
    row.read = [](const ScriptAccessCall &call) {
        vec3 *vector = Find(static_cast<RigidBody *>(call.record));
        if (!vector) return lua_pushnil(call.L);
        script_push_part(call, vector);
    };
    row.rewrite = [](const ScriptMember &row, void *value) {
        void *body = static_cast<char *>(value) - row.offset;
        RigidBody *rigidbody = rigidbody_of(static_cast<btRigidBody *>(body));
        vec3 written = *static_cast<vec3 *>(value);
        if (Find == RigidBodyGetForce || Find == RigidBodyGetTorque)
            physicobject_renew_forces(rigidbody->physicobject);
        *Find(rigidbody) = written;
        Set(rigidbody, written);
    };
    return row;
}

static void set_mass(RigidBody *rigidbody, float mass) {
    RigidBodySetMass(rigidbody, mass, rigidbody->form_factor);
}
static void set_form_factor(RigidBody *rigidbody, float form_factor) {
    RigidBodySetMass(rigidbody, rigidbody->mass, form_factor);
}
static bool is_kinematic(RigidBody *rigidbody) { return rigidbody->flags & kRigidBodyKinematic; }

static void note_work(RigidBody *rigidbody) { physicobject_note_work(rigidbody->physicobject); }

template <ActivationState State> static void set_state(RigidBody *rigidbody) {
    RigidBodySetActivationState(rigidbody, State);
}

template <class Kind> static Kind *add(RigidBody *rigidbody, const char *text) {
    return static_cast<Kind *>(RigidBodyAddConstraint(rigidbody, text, Kind::kType));
}

static const ScriptMember kRigidBody[] = {
    reference("physicobject", &RigidBody::physicobject),
    count("rigidconstraint_count", &RigidBody::constraints),
    property("mass", nullptr, &RigidBody::mass, set_mass).saved(),
    property("form_factor", nullptr, &RigidBody::form_factor, set_form_factor).saved(),
    number("default_state", &RigidBody::default_state).expects("ActivationState").saved(),
    setting<&RigidBody::linear_factor>("linear_factor", "rigidbody_linear_factor").saved(),
    setting<&RigidBody::angular_factor>("angular_factor", "rigidbody_angular_factor").saved(),
    setting<&RigidBody::anisotropic_friction>("anisotropic_friction", "rigidbody_anisotropic_friction")
        .saved(),
    number("linear_damping", &RigidBody::linear_damping).then(RigidBodyApplySettings).saved(),
    number("angular_damping", &RigidBody::angular_damping).then(RigidBodyApplySettings).saved(),
    number("linear_sleeping_threshold", &RigidBody::linear_sleeping_threshold)
        .then(RigidBodyApplySettings)
        .saved(),
    number("angular_sleeping_threshold", &RigidBody::angular_sleeping_threshold)
        .then(RigidBodyApplySettings)
        .saved(),
    number("contact_processing_threshold", &RigidBody::contact_processing_threshold)
        .then(RigidBodyApplySettings)
        .saved(),
    number("motion_threshold", &RigidBody::motion_threshold).then(RigidBodyApplySettings).saved(),
    number("swept_sphere_radius", &RigidBody::swept_sphere_radius).then(RigidBodyApplySettings).saved(),
    live("gravity", "rigidbody_gravity", &RigidBody::gravity, RigidBodySetGravity).saved(),
    bit<kRigidBodyNoResponse>("disable_contact_response", &RigidBody::flags)
        .then(RigidBodyApplySettings)
        .saved(),
    property("kinematic", "bool", is_kinematic, RigidBodySetKinematic).saved(),
    bit<kRigidBodyRemoveBroken>("remove_broken_constraints", &RigidBody::flags).then(note_work).saved(),
    motion<RigidBodyGetForce, RigidBodyApplyCentralForce>("force", "rigidbody_force"),
    motion<RigidBodyGetTorque, RigidBodySetTorque>("torque", "rigidbody_torque"),
    motion<RigidBodyGetLinearVelocity, RigidBodySetLinearVelocity>("linear_velocity",
                                                                   "rigidbody_linear_velocity"),
    motion<RigidBodyGetAngularVelocity, RigidBodySetAngularVelocity>("angular_velocity",
                                                                     "rigidbody_angular_velocity"),

    method("Activate", RigidBodyActivate),
    method("Deactivate", set_state<kDeactivated>),
    method("WantsDeactivation", set_state<kWantsDeactivation>),
    method("DisableDeactivation", set_state<kDisableDeactivation>),
    method("DisableSimulation", set_state<kDisableSimulation>),
    method("GetActivationState", RigidBodyGetActivationState),
    method("ClearForces", RigidBodyClearForces),
    method("ApplyForce", RigidBodyApplyForce),
    method("ApplyImpulse", RigidBodyApplyImpulse),
    method("ApplyTorqueImpulse", RigidBodyApplyTorqueImpulse),
    method("ApplyCentralImpulse", RigidBodyApplyCentralImpulse),
    method("ClearVelocities", RigidBodyClearVelocities),
    method("GetNumConstraintLinks", RigidBodyGetNumConstraintLinks),
    method("AddConstraint", RigidBodyAddConstraint).expects(",RigidConstraintType const"),
    method("AddBallConstraint", add<BallConstraint>),
    method("AddHingeConstraint", add<HingeConstraint>),
    method("AddTwistConstraint", add<TwistConstraint>),
    method("AddSliderConstraint", add<SliderConstraint>),
    method("AddGenericConstraint", add<GenericConstraint>),
    method("AddFixedConstraint", add<FixedConstraint>),
    method("GetConstraint", Constraints::find),
    method("GetConstraintAt", Constraints::get),
    method("GetConstraintIndex", Constraints::index),
    method("RemoveConstraint", RigidBodyRemoveConstraint),
    method("RemoveConstraintAt", Constraints::remove<RigidBodyRemoveConstraint>),
};

static const ScriptClass kClasses[] = {script_class<RigidBody>("RigidBody", kRigidBody, kZeroIsFalse)};

extern const ScriptModule kRigidBodyModule = {.name = "RigidBody", .classes = kClasses};
