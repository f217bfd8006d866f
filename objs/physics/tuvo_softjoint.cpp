#include "objs/physics/tuvo_softjoint.h"

#include "objs/physics/tuvo_softconstraint.h"
#include "objs/physics/tuvo_softshape.h"

struct SoftJoint {
    virtual ~SoftJoint() = default;

    JointConstraint *constraint = nullptr;
    btSoftBody::Joint *bullet = nullptr;                                    // this one, as Bullet sees it
    btRigidBody places[2] = {{0, nullptr, nullptr}, {0, nullptr, nullptr}}; // for what Bullet can't tie
    bool has_place = false;  // without a second body, where the joint was built
    bool takes_part = false; // in this step
};

static void place(btRigidBody *stand_in, const SoftShape &shape) {
    btVector3 center = BulletVector(SoftShapeGetCenter(shape));
    stand_in->setWorldTransform(btTransform(btMatrix3x3::getIdentity(), center));
}

// Nothing can hang on such a soft body, for as long as it has no mesh.
static bool is_empty(const PhysicObject &body) {
    return body.bullet_softbody && !body.bullet_softbody->m_nodes.size();
}

// A soft body is its first cluster, which is all of it.
static btSoftBody::Body get_end(const PhysicObject *body, btRigidBody *stand_in) {
    if (!body || !body->collision_object || is_empty(*body)) return {};
    if (!body->bullet_softbody) return body->collision_object;
    const SoftShape *shape = SoftBodyGetShape(body->softbody);
    if (shape->m_clusters.size()) return shape->m_clusters[0];
    place(stand_in, *shape);
    stand_in->setLinearVelocity(BulletVector(*SoftBodyGetVelocity(body->softbody, -1)));
    return stand_in;
}

static void find_ends(SoftJoint *joint) {
    btSoftBody::Body *ends = joint->bullet->m_bodies;
    const PhysicObject *own = joint->constraint->softbodyA->physicobject;
    ends[0] = get_end(own, &joint->places[0]);
    ends[1] = get_end(joint->constraint->second.body, &joint->places[1]);
    bool is_alone = !ends[1].m_soft && !ends[1].m_collisionObject;
    bool had_place = std::exchange(joint->has_place, is_alone);
    if (!is_alone) return;
    ends[1] = &joint->places[1];
    if (ends[0].m_soft) {
        joint->places[1].setWorldTransform(ends[0].xform());
    } else if (!had_place) {
        place(&joint->places[1], *SoftBodyGetShape(own->softbody));
    }
}

static bool is_finite(const btMatrix3x3 &m) {
    return std::isfinite(m[0].length2() + m[1].length2() + m[2].length2());
}

// Makes way of the speed that a body gains meanwhile.
struct Shift {
    Shift(btRigidBody *pushed, float time) : body(pushed), dt(time) {
        if (body) linear = body->getLinearVelocity(), angular = body->getAngularVelocity();
    }
    ~Shift() {
        if (!body || body->isStaticOrKinematicObject()) return;
        btTransform to;
        btTransformUtil::integrateTransform(body->getWorldTransform(), body->getLinearVelocity() - linear,
                                            body->getAngularVelocity() - angular, dt, to);
        body->setLinearVelocity(linear);
        body->setAngularVelocity(angular);
        body->setCenterOfMassTransform(to);
    }

    btRigidBody *body;
    float dt;
    btVector3 linear, angular;
};

template <class Kind> struct JointOf final : Kind, SoftJoint {
    JointOf() { bullet = this; }

    // Nothing that it ties may be able to move.
    void Prepare(btScalar dt, int iterations) override {
        const PhysicObject *second = constraint->second.body;
        takes_part = constraint->enabled && !(second && is_empty(*second));
        if (!takes_part) return;
        find_ends(this);
        // Its own place goes along: one that had another point or axis there would be pulled for ever.
        if (has_place && this->m_bodies[0].m_soft) this->m_refs[1] = this->m_refs[0];
        this->m_cfm = constraint->cfm;
        this->m_erp = constraint->erp;
        this->m_split = constraint->split;
        Kind::Prepare(dt, iterations);
        takes_part = is_finite(this->m_massmatrix);
    }
    void Solve(btScalar dt, btScalar sor) override {
        if (takes_part) Kind::Solve(dt, sor);
    }
    // What is still missing, Bullet moves a cluster by. A rigid body would get speed for it, and keep that.
    void Terminate(btScalar dt) override {
        if (!takes_part) return;
        Shift shift(this->m_bodies[1].m_rigid, dt);
        Kind::Terminate(dt);
    }
};

static SoftJoint *make(SoftConstraintType type) {
    if (type == kLinearJoint) return new JointOf<btSoftBody::LJoint>;
    auto *joint = new JointOf<btSoftBody::AJoint>;
    joint->m_icontrol = btSoftBody::AJoint::IControl::Default();
    return joint;
}

SoftJoint *SoftJointNew(JointConstraint *constraint) {
    SoftJoint *joint = make(constraint->data.type);
    joint->constraint = constraint;
    SoftBodyGetShape(constraint->softbodyA)->m_joints.push_back(joint->bullet);
    return joint;
}

void SoftJointFree(SoftJoint *joint) {
    SoftBodyGetShape(joint->constraint->softbodyA)->m_joints.remove(joint->bullet);
    delete joint;
}

void SoftJointSetReference(SoftJoint *joint, int side) {
    const JointConstraint &constraint = *joint->constraint;
    btVector3 *reference = &joint->bullet->m_refs[side];
    *reference = BulletVector(side ? constraint.pivotB : constraint.pivotA);
    if (constraint.data.type == kLinearJoint) return;
    find_ends(joint);
    *reference = reference->safeNormalize() * joint->bullet->m_bodies[side].xform().getBasis();
}
