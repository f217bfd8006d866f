#include "objs/physics/tuvo_rigidkind.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/math/tuvo_scalar.h"
#include "objs/physics/tuvo_bullet.h"

#include <btBulletDynamicsCommon.h>

// Bullet takes an override, but never takes one back: that needs a new constraint.
static void set_override(btTypedConstraint *built, int parameter, float value, int axis = -1) {
    if (value >= 0) built->setParam(parameter, value, axis);
}

static void set_overrides(btTypedConstraint *built, int parameter, vec3 linear, vec3 angular) {
    const float values[] = {linear.x, linear.y, linear.z, angular.x, angular.y, angular.z};
    for (int axis = 0; axis < 6; ++axis) set_override(built, parameter, values[axis], axis);
}

struct Turn {
    float lower, upper; // in radians
};

// A whole turn is no limit. Bullet's word for that is a lower one above the upper, else motors stop there.
static Turn get_turn(float lower, float upper) {
    if (upper - lower >= 360) return {1, -1};
    return {lower * kRadiansPerDegree, upper * kRadiansPerDegree};
}

static auto *build(const BallConstraint &ball, const ConstraintEnds &ends) {
    ProfilerZone zone("BallConstraintBuild");
    auto *built =
        new btPoint2PointConstraint(ends.bodyA, ends.bodyB, ends.frameA.getOrigin(), ends.frameB.getOrigin());
    set_override(built, BT_CONSTRAINT_CFM, ball.cfm);
    set_override(built, BT_CONSTRAINT_ERP, ball.erp);
    return built;
}

static void apply(const BallConstraint &ball, btPoint2PointConstraint *built) {
    built->m_setting.m_tau = ball.tau;
    built->m_setting.m_damping = ball.damping;
    built->m_setting.m_impulseClamp = ball.impulse_clamp;
}

static auto *build(const FixedConstraint &, const ConstraintEnds &ends) {
    ProfilerZone zone("FixedConstraintBuild");
    return new btFixedConstraint(ends.bodyA, ends.bodyB, ends.frameA, ends.frameB);
}

static void apply(const FixedConstraint &, btFixedConstraint *) {}

static auto *build(const HingeConstraint &hinge, const ConstraintEnds &ends) {
    ProfilerZone zone("HingeConstraintBuild");
    auto *built =
        new btHingeConstraint(ends.bodyA, ends.bodyB, ends.frameA, ends.frameB, hinge.use_referenceFrameA);
    set_override(built, BT_CONSTRAINT_CFM, hinge.cfm);
    set_override(built, BT_CONSTRAINT_STOP_CFM, hinge.cfm_stop);
    set_override(built, BT_CONSTRAINT_STOP_ERP, hinge.erp_stop);
    return built;
}

static void apply(const HingeConstraint &hinge, btHingeConstraint *built) {
    built->setAngularOnly(hinge.angular_only);
    Turn turn = get_turn(hinge.angular_lower_limit, hinge.angular_upper_limit);
    built->setLimit(turn.lower, turn.upper, hinge.softness, hinge.bias, hinge.relaxation);
    built->enableAngularMotor(hinge.motor_enabled, hinge.motor_target_velocity, hinge.motor_max_impulse);
}

static auto *build(const TwistConstraint &twist, const ConstraintEnds &ends) {
    ProfilerZone zone("TwistConstraintBuild");
    auto *built = new btConeTwistConstraint(ends.bodyA, ends.bodyB, ends.frameA, ends.frameB);
    set_override(built, BT_CONSTRAINT_CFM, twist.cfm_linear, 0);
    set_override(built, BT_CONSTRAINT_CFM, twist.cfm_angular, 4);
    set_override(built, BT_CONSTRAINT_ERP, twist.erp_linear, 0);
    // Until the first step Bullet leaves the angle unset.
    built->calcAngleInfo2(ends.bodyA.getWorldTransform(), ends.bodyB.getWorldTransform(),
                          ends.bodyA.getInvInertiaTensorWorld(), ends.bodyB.getInvInertiaTensorWorld());
    return built;
}

static void apply(const TwistConstraint &twist, btConeTwistConstraint *built) {
    vec3 span = twist.angular_limit * kRadiansPerDegree;
    built->setLimit(span.z, span.y, span.x, twist.softness, twist.bias, twist.relaxation);
    built->setFixThresh(twist.fix_threshold * kRadiansPerDegree);
    built->enableMotor(twist.motor_enabled);
    if (twist.motor_normalize_impulse) {
        built->setMaxMotorImpulseNormalized(twist.motor_max_impulse);
    } else {
        built->setMaxMotorImpulse(twist.motor_max_impulse);
    }
    vec3 target = twist.motor_angular_target * kRadiansPerDegree;
    btQuaternion rotation;
    rotation.setEulerZYX(target.z, target.y, target.x);
    built->setMotorTarget(rotation); // Bullet keeps it within the limits and in the space of the frames
}

static auto *build(const SliderConstraint &slider, const ConstraintEnds &ends) {
    ProfilerZone zone("SliderConstraintBuild");
    auto *built = new btSliderConstraint(ends.bodyA, ends.bodyB, ends.frameA, ends.frameB,
                                         slider.use_linear_referenceA);
    const struct {
        int parameter, axis;
        float value;
    } overrides[] = {
        {BT_CONSTRAINT_CFM, 0, slider.cfm_linear},
        {BT_CONSTRAINT_CFM, 3, slider.cfm_angular},
        {BT_CONSTRAINT_STOP_CFM, 0, slider.cfm_stop_limit_linear},
        {BT_CONSTRAINT_STOP_CFM, 2, slider.cfm_stop_ortho_linear},
        {BT_CONSTRAINT_STOP_CFM, 3, slider.cfm_stop_limit_angular},
        {BT_CONSTRAINT_STOP_CFM, 5, slider.cfm_stop_ortho_angular},
        {BT_CONSTRAINT_STOP_ERP, 0, slider.erp_limit_linear},
        {BT_CONSTRAINT_STOP_ERP, 2, slider.erp_ortho_linear},
        {BT_CONSTRAINT_STOP_ERP, 3, slider.erp_limit_angular},
        {BT_CONSTRAINT_STOP_ERP, 5, slider.erp_ortho_angular},
    };
    for (const auto &[parameter, axis, value] : overrides) set_override(built, parameter, value, axis);
    built->testLinLimits(); // until the first step Bullet leaves the positions unset
    built->testAngLimits();
    return built;
}

static void apply(const SliderConstraint &slider, btSliderConstraint *built) {
    built->setLowerLinLimit(slider.linear_lower_limit);
    built->setUpperLinLimit(slider.linear_upper_limit);
    Turn turn = get_turn(slider.angular_lower_limit, slider.angular_upper_limit);
    built->setLowerAngLimit(turn.lower);
    built->setUpperAngLimit(turn.upper);
    built->setPoweredLinMotor(slider.motor_linear_enabled);
    built->setTargetLinMotorVelocity(slider.motor_linear_target_velocity);
    built->setMaxLinMotorForce(slider.motor_linear_max_force);
    built->setPoweredAngMotor(slider.motor_angular_enabled);
    built->setTargetAngMotorVelocity(slider.motor_angular_target_velocity);
    built->setMaxAngMotorForce(slider.motor_angular_max_force);
}

// Bullet's motors and springs do nothing while their axis is at a limit, and what lies there would never
// leave it. So there each has a row of its own, as if the axis were free, that only pushes away from the
// limit.
struct MotorConstraint final : btGeneric6DofSpringConstraint {
    using btGeneric6DofSpringConstraint::btGeneric6DofSpringConstraint;

    void getInfo1(btConstraintInfo1 *info) override {
        btGeneric6DofSpringConstraint::getInfo1(info);
        info->m_numConstraintRows += count_stopped();
    }

    // These rows come first, as the impulse of the last one is what scripts hear of.
    void getInfo2(btConstraintInfo2 *info) override {
        btConstraintInfo2 others = *info;
        for (btScalar **row : {&others.m_J1linearAxis, &others.m_J1angularAxis, &others.m_J2linearAxis,
                               &others.m_J2angularAxis, &others.m_constraintError, &others.cfm,
                               &others.m_lowerLimit, &others.m_upperLimit})
            *row += count_stopped() * info->rowskip;
        *others.cfm = *info->cfm; // Bullet reads the World's in the first row
        btGeneric6DofSpringConstraint::getInfo2(&others);
        for (int axis = 0, row = 0; axis < 6; ++axis) {
            if (is_stopped(axis)) add_motor(info, row++, axis);
        }
    }

    int count_stopped() const {
        int count = 0;
        for (int axis = 0; axis < 6; ++axis) count += is_stopped(axis);
        return count;
    }

    // Whether it has a motor, and is at one of two different limits.
    bool is_stopped(int axis) const {
        if (axis < 3)
            return m_linearLimits.m_enableMotor[axis] && m_linearLimits.m_currentLimit[axis] &&
                   m_linearLimits.m_lowerLimit[axis] < m_linearLimits.m_upperLimit[axis];
        const btRotationalLimitMotor &turn = m_angularLimits[axis - 3];
        return turn.m_enableMotor && turn.m_currentLimit && turn.m_loLimit < turn.m_hiLimit;
    }

    void add_motor(btConstraintInfo2 *info, int row, int axis) {
        btRotationalLimitMotor motor;
        btVector3 way, rest(0, 0, 0);
        if (axis < 3) {
            way = m_calculatedTransformA.getBasis().getColumn(axis);
            motor.m_enableMotor = true;
            motor.m_currentLimit = m_linearLimits.m_currentLimit[axis];
            motor.m_currentPosition = m_linearLimits.m_currentLinearDiff[axis];
            motor.m_loLimit = m_linearLimits.m_lowerLimit[axis];
            motor.m_hiLimit = m_linearLimits.m_upperLimit[axis];
            motor.m_targetVelocity = m_linearLimits.m_targetVelocity[axis];
            motor.m_maxMotorForce = m_linearLimits.m_maxMotorForce[axis];
            motor.m_normalCFM = m_linearLimits.m_normalCFM[axis];
            motor.m_stopERP = m_linearLimits.m_stopERP[axis];
        } else {
            way = getAxis(axis - 3);
            motor = m_angularLimits[axis - 3];
        }
        bool pushes_up = std::exchange(motor.m_currentLimit, 0) == 1;
        get_limit_motor_info2(&motor, m_rbA.getCenterOfMassTransform(), m_rbB.getCenterOfMassTransform(),
                              rest, rest, rest, rest, info, row, way, axis >= 3, true);
        (pushes_up ? info->m_lowerLimit : info->m_upperLimit)[row * info->rowskip] = 0;
    }
};

static auto *build(const GenericConstraint &generic, const ConstraintEnds &ends) {
    ProfilerZone zone("GenericConstraintBuild");
    auto *built = new MotorConstraint(ends.bodyA, ends.bodyB, ends.frameA, ends.frameB, false);
    set_overrides(built, BT_CONSTRAINT_CFM, generic.cfm_linear, generic.cfm_angular);
    set_overrides(built, BT_CONSTRAINT_STOP_CFM, generic.cfm_stop_linear, generic.cfm_stop_angular);
    set_overrides(built, BT_CONSTRAINT_STOP_ERP, generic.erp_stop_linear, generic.erp_stop_angular);
    built->setEquilibriumPoint(); // springs rest where they are
    if (const auto *former = static_cast<const btGeneric6DofSpringConstraint *>(ends.former)) {
        for (int axis = 0; axis < 6; ++axis)
            built->setEquilibriumPoint(axis, former->getEquilibriumPoint(axis));
    }
    return built;
}

// Numbers that no kind of motor has leave the axis alone.
static void apply_motor(btGeneric6DofSpringConstraint *built, int axis, int motor, float stiffness,
                        float damping) {
    if (motor < kDisabled || motor > kSpring) return;
    built->enableSpring(axis, motor == kSpring); // which is a motor of Bullet's too
    if (axis < 3) {
        built->getTranslationalLimitMotor()->m_enableMotor[axis] = motor != kDisabled;
    } else {
        built->getRotationalLimitMotor(axis - 3)->m_enableMotor = motor != kDisabled;
    }
    if (motor != kSpring) return;
    built->setStiffness(axis, stiffness);
    built->setDamping(axis, damping);
}

static void apply_linear(const GenericConstraint &generic, btGeneric6DofSpringConstraint *built) {
    btTranslationalLimitMotor *limits = built->getTranslationalLimitMotor();
    limits->m_lowerLimit = BulletVector(generic.linear_lower_limit);
    limits->m_upperLimit = BulletVector(generic.linear_upper_limit);
    limits->m_targetVelocity = BulletVector(generic.motor_linear_target_velocity);
    limits->m_maxMotorForce = BulletVector(generic.motor_linear_max_force);
    limits->m_limitSoftness = generic.motor_linear_softness;
    limits->m_damping = generic.motor_linear_damping;
    limits->m_restitution = generic.motor_linear_restitution;

    vec3 stiffness = generic.motor_spring_linear_stiffness, damping = generic.motor_spring_linear_damping;
    apply_motor(built, 0, generic.motor_linear_x, stiffness.x, damping.x);
    apply_motor(built, 1, generic.motor_linear_y, stiffness.y, damping.y);
    apply_motor(built, 2, generic.motor_linear_z, stiffness.z, damping.z);
}

static void apply_angular(const GenericConstraint &generic, btGeneric6DofSpringConstraint *built) {
    btVector3 lower = BulletVector(generic.angular_lower_limit);
    btVector3 upper = BulletVector(generic.angular_upper_limit);
    for (int i = 0; i < 3; ++i) {
        Turn turn = get_turn(lower[i], upper[i]);
        built->setLimit(3 + i, turn.lower, turn.upper);
    }

    vec3 stiffness = generic.motor_spring_angular_stiffness, damping = generic.motor_spring_angular_damping;
    apply_motor(built, 3, generic.motor_angular_x, stiffness.x, damping.x);
    apply_motor(built, 4, generic.motor_angular_y, stiffness.y, damping.y);
    apply_motor(built, 5, generic.motor_angular_z, stiffness.z, damping.z);

    const int motors[] = {generic.motor_angular_x, generic.motor_angular_y, generic.motor_angular_z};
    for (int i = 0; i < 3; ++i) {
        if (motors[i] != kEnabled) continue;
        btRotationalLimitMotor *limits = built->getRotationalLimitMotor(i);
        limits->m_targetVelocity = BulletVector(generic.motor_angular_target_velocity)[i];
        limits->m_maxMotorForce = BulletVector(generic.motor_angular_max_force)[i];
        limits->m_maxLimitForce = BulletVector(generic.motor_angular_max_force_limits)[i];
        limits->m_limitSoftness = BulletVector(generic.motor_angular_softness)[i];
        limits->m_damping = BulletVector(generic.motor_angular_damping)[i];
        limits->m_bounce = BulletVector(generic.motor_angular_restitution)[i];
    }
}

static void apply(const GenericConstraint &generic, btGeneric6DofSpringConstraint *built) {
    apply_linear(generic, built);
    apply_angular(generic, built);
}

static void set_frames(btPoint2PointConstraint *built, const ConstraintEnds &ends) {
    built->setPivotA(ends.frameA.getOrigin());
    built->setPivotB(ends.frameB.getOrigin());
}

template <class Built> static void set_frames(Built *built, const ConstraintEnds &ends) {
    built->setFrames(ends.frameA, ends.frameB);
}

template <class Kind> static constexpr RigidKind kind(const char *member) {
    using Built =
        std::remove_pointer_t<decltype(build(std::declval<Kind>(), std::declval<ConstraintEnds>()))>;
    return {
        .member = member,
        .create = []() -> RigidConstraint * { return new Kind; },
        .release = [](RigidConstraint *constraint) { RefFree(static_cast<Kind *>(constraint)); },
        .build = [](const RigidConstraint &constraint, const ConstraintEnds &ends) -> btTypedConstraint * {
            return build(static_cast<const Kind &>(constraint), ends);
        },
        .set_frames = [](btTypedConstraint *built,
                         const ConstraintEnds &ends) { set_frames(static_cast<Built *>(built), ends); },
        .apply =
            [](const RigidConstraint &constraint, btTypedConstraint *built) {
                apply(static_cast<const Kind &>(constraint), static_cast<Built *>(built));
            },
        .write = [](const RigidConstraint &constraint,
                    LuaText *text) { ScriptSave(text, "cst", static_cast<const Kind *>(&constraint)); },
    };
}

const RigidKind rigid_kinds[kRigidKinds] = {
    kind<BallConstraint>("ballconstraint"),     kind<FixedConstraint>("fixedconstraint"),
    kind<HingeConstraint>("hingeconstraint"),   kind<TwistConstraint>("twistconstraint"),
    kind<SliderConstraint>("sliderconstraint"), kind<GenericConstraint>("genericconstraint"),
};
