#include "objs/physics/tuvo_softconstraint.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_rename.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/object/tuvo_bone.h"
#include "objs/physics/tuvo_sleep.h"
#include "objs/physics/tuvo_softjoint.h"
#include "objs/physics/tuvo_softshape.h"

#include <BulletDynamics/ConstraintSolver/btTypedConstraint.h>
#include <algorithm>

template <class Record> static SoftConstraint *make() { return new Record; }
template <class Record> static void release(SoftConstraint *constraint) {
    RefFree(static_cast<Record *>(constraint));
}

static const struct {
    SoftConstraint *(*make)();
    void (*release)(SoftConstraint *constraint);
    const char *member; // of its data
} kKinds[] = {
    {make<PinConstraint>, release<PinConstraint>, "pinconstraint"},
    {make<AnchorConstraint>, release<AnchorConstraint>, "anchorconstraint"},
    {make<LinearJointConstraint>, release<LinearJointConstraint>, "linearjointconstraint"},
    {make<AngularJointConstraint>, release<AngularJointConstraint>, "angularjointconstraint"},
};

static PinConstraint *get_pin(const SoftConstraint &constraint) {
    return constraint.data.type == kPin ? static_cast<PinConstraint *>(constraint.data.record) : nullptr;
}
static AnchorConstraint *get_anchor(const SoftConstraint &constraint) {
    return constraint.data.type == kAnchor ? static_cast<AnchorConstraint *>(constraint.data.record)
                                           : nullptr;
}
static JointConstraint *get_joint(const SoftConstraint &constraint) {
    return constraint.data.type >= kLinearJoint ? static_cast<JointConstraint *>(constraint.data.record)
                                                : nullptr;
}

static PhysicUser *get_second(const SoftConstraint &constraint) {
    if (AnchorConstraint *anchor = get_anchor(constraint)) return &anchor->second;
    JointConstraint *joint = get_joint(constraint);
    return joint ? &joint->second : nullptr;
}

PhysicObject *SoftConstraintGetSecond(const SoftConstraint &constraint) {
    const PhysicUser *second = get_second(constraint);
    return second ? second->body : nullptr;
}

static btSoftBody::Node *get_node(const SoftConstraint &constraint, int32_t node) {
    return node < 0 ? nullptr : &SoftBodyGetShape(constraint.softbodyA)->m_nodes[node];
}

static void set_place(AnchorConstraint *anchor) {
    if (btSoftBody::Node *node = get_node(*anchor, anchor->node)) anchor->place = BulletToVec3(node->m_x);
}

static void update_axes(const JointConstraint &joint) {
    for (int side : {0, 1}) {
        if (joint.joint) SoftJointSetReference(joint.joint, side);
    }
}

// An anchor keeps its node.
static void set_second(SoftConstraint *constraint, PhysicObject *body) {
    PhysicUser *second = get_second(*constraint);
    if (second->body == body) return;
    PhysicUserSetBody(second, body);
    if (!body && constraint->data.type == kAngularJoint) constraint->enabled = false;
    if (AnchorConstraint *anchor = get_anchor(*constraint)) set_place(anchor);
    if (const JointConstraint *joint = get_joint(*constraint)) update_axes(*joint);
    sleep_note_tie(*constraint);
}

// What happens to the second body.
static void hear(void *record, PhysicNews news) {
    SoftConstraint *constraint = static_cast<SoftConstraint *>(record);
    const JointConstraint *joint = get_joint(*constraint);
    if (news == PhysicNews::kPlacing) sleep_note_tie(*constraint);
    if (news == PhysicNews::kBuilt && joint) update_axes(*joint);
    if (news != PhysicNews::kEnding) return;
    if (AnchorConstraint *anchor = get_anchor(*constraint)) anchor->pivotB = {}; // holds on where it is
    set_second(constraint, nullptr);
}

SoftConstraint *SoftConstraintNew(SoftBody *softbody, const char *text, int32_t type) {
    if (type < kPin || type > kAngularJoint) type = kPin;
    SoftConstraint *constraint = kKinds[type].make();
    constraint->data = {SoftConstraintType(type), constraint};
    constraint->softbodyA = softbody;
    if (type >= kLinearJoint) constraint->draw_size = 0.3f;
    if (PhysicUser *second = get_second(*constraint)) *second = {hear, constraint};
    utils_parse_name_uid(constraint, text);
    return constraint;
}

void SoftConstraintFree(SoftConstraint *constraint) {
    softconstraint_unlink(constraint);
    if (PhysicUser *second = get_second(*constraint)) PhysicUserSetBody(second, nullptr);
    sleep_note_tie(*constraint);
    kKinds[constraint->data.type].release(constraint);
}

void SoftConstraintSetName(SoftConstraint *constraint, const char *name) {
    if (!name) *constraint->name = 0;
    ListRename(constraint, name, constraint->softbodyA->constraints);
}

static void set_inverse_mass(const SoftConstraint &constraint, btSoftBody::Node *node, float inverse_mass) {
    node->m_im = inverse_mass;
    SoftBodyGetShape(constraint.softbodyA)->m_bUpdateRtCst = true;
}

static bool has_nodes(const SoftConstraint &constraint) {
    const SoftShape *shape = SoftBodyGetShape(constraint.softbodyA);
    return shape && shape->m_nodes.size();
}

static void pin_release(PinConstraint *pin) {
    btSoftBody::Node *node = get_node(*pin, std::exchange(pin->node, -1));
    if (node) set_inverse_mass(*pin, node, pin->saved_mass > 0 ? 1 / pin->saved_mass : 0);
}

static void pin_hold(PinConstraint *pin) {
    ProfilerZone zone("PinConstraintBuild");
    pin_release(pin);
    pin->node = SoftBodyGetClosestNode(pin->softbodyA, pin->pivotA, true);
    btSoftBody::Node *node = get_node(*pin, pin->node);
    if (!node) return;
    pin->saved_mass = node->m_im > 0 ? 1 / node->m_im : 0;
    if (pin->enabled) set_inverse_mass(*pin, node, 0);
}

static void anchor_release(AnchorConstraint *anchor) {
    btSoftBody::Node *node = get_node(*anchor, anchor->node);
    float inverse_mass = std::exchange(anchor->saved_inverse_mass, 0);
    if (node && inverse_mass) set_inverse_mass(*anchor, node, inverse_mass);
}

static void anchor_take(AnchorConstraint *anchor) {
    anchor_release(anchor);
    anchor->node = SoftBodyGetClosestNode(anchor->softbodyA, anchor->pivotA, true);
    set_place(anchor);
}

static void joint_build(JointConstraint *joint) {
    ProfilerZone zone(joint->data.type == kLinearJoint ? ProfilerZoneName("LinearJointConstraintBuild")
                                                       : ProfilerZoneName("AngularJointConstraintBuild"));
    if (!joint->joint) joint->joint = SoftJointNew(joint);
    update_axes(*joint);
}

void SoftConstraintBuild(SoftConstraint *constraint) {
    if (!has_nodes(*constraint)) return;
    ProfilerZone zone("SoftConstraintBuild");
    if (PinConstraint *pin = get_pin(*constraint)) pin_hold(pin);
    if (AnchorConstraint *anchor = get_anchor(*constraint)) anchor_take(anchor);
    if (JointConstraint *joint = get_joint(*constraint)) joint_build(joint);
}

void softconstraint_unlink(SoftConstraint *constraint) {
    if (PinConstraint *pin = get_pin(*constraint)) pin_release(pin);
    if (AnchorConstraint *anchor = get_anchor(*constraint)) {
        anchor_release(anchor);
        anchor->node = -1;
    }
    JointConstraint *joint = get_joint(*constraint);
    if (joint && joint->joint) SoftJointFree(std::exchange(joint->joint, nullptr));
}

bool SoftConstraintIsBuilt(const SoftConstraint &constraint) {
    if (const PinConstraint *pin = get_pin(constraint)) return pin->node >= 0;
    if (const AnchorConstraint *anchor = get_anchor(constraint)) return anchor->node >= 0;
    return get_joint(constraint)->joint;
}

bool SoftConstraintGetEnabled(const SoftConstraint *constraint) {
    if (!SoftConstraintIsBuilt(*constraint)) return constraint->enabled;
    if (const PinConstraint *pin = get_pin(*constraint)) return get_node(*pin, pin->node)->m_im == 0;
    const AnchorConstraint *anchor = get_anchor(*constraint);
    return constraint->enabled && (!anchor || anchor->influence != 0);
}

void SoftConstraintSetEnabled(SoftConstraint *constraint, bool enabled) {
    constraint->enabled = enabled;
    if (!SoftConstraintIsBuilt(*constraint)) return;
    sleep_note_tie(*constraint);
    if (AnchorConstraint *anchor = get_anchor(*constraint)) anchor_release(anchor);
    PinConstraint *pin = get_pin(*constraint);
    if (!pin) return;
    btSoftBody::Node *node = get_node(*pin, pin->node);
    set_inverse_mass(*pin, node, enabled || pin->saved_mass <= 0 ? 0 : 1 / pin->saved_mass);
    if (!enabled) return;
    node->m_v.setZero();
    (node->*kNodeForce).setZero();
}

void PinConstraintSetPivotA(PinConstraint *pin, vec3 pivot) {
    pin->pivotA = pivot;
    if (has_nodes(*pin)) pin_hold(pin);
}

NodeInfo PinConstraintGetNodeInfo(const PinConstraint *pin) {
    return pin->node < 0 ? NodeInfo() : SoftBodyGetNodeInfo(pin->softbodyA, uint32_t(pin->node));
}

void AnchorConstraintSetPivotA(AnchorConstraint *anchor, vec3 pivot) {
    anchor->pivotA = pivot;
    if (anchor->node >= 0) anchor_take(anchor);
}

void AnchorConstraintSetPivotB(AnchorConstraint *anchor, vec3 pivot) {
    anchor->pivotB = pivot;
    sleep_note_tie(*anchor);
}

void AnchorConstraintSetRigidBodyB(AnchorConstraint *anchor, RigidBody *rigidbody) {
    set_second(anchor, rigidbody ? rigidbody->physicobject : nullptr);
}

void AnchorConstraintSetInfluence(AnchorConstraint *anchor, float influence) {
    anchor->influence = influence;
    if (influence < 1) anchor_release(anchor);
}

NodeInfo AnchorConstraintGetNodeInfo(const AnchorConstraint *anchor) {
    return anchor->node < 0 ? NodeInfo() : SoftBodyGetNodeInfo(anchor->softbodyA, uint32_t(anchor->node));
}

void JointConstraintSetPhysicobjectB(JointConstraint *joint, PhysicObject *physicobject) {
    set_second(joint, physicobject);
}

void JointConstraintSetPivotA(JointConstraint *joint, vec3 pivot) {
    joint->pivotA = pivot;
    if (joint->joint) SoftJointSetReference(joint->joint, 0);
}

void JointConstraintSetPivotB(JointConstraint *joint, vec3 pivot) {
    joint->pivotB = pivot;
    if (joint->joint) SoftJointSetReference(joint->joint, 1);
}

static bool ignores_second(const SoftConstraint &constraint) {
    const AnchorConstraint *anchor = get_anchor(constraint);
    const JointConstraint *joint = get_joint(constraint);
    return !(anchor ? anchor->collision_between_bodies : !joint || joint->collision_between_bodies);
}

void SoftBodyPrepareContacts(SoftBody *softbody) {
    SoftShape *shape = SoftBodyGetShape(softbody);
    shape->m_collisionDisabledObjects.resize(0);
    // Each step of a body begins with none, and this one makes no steps.
    if (shape->getActivationState() == DISABLE_SIMULATION) shape->m_rcontacts.resizeNoInitialize(0);
    for (int i = 0; i < shape->m_nodes.size(); ++i) shape->m_nodes[i].m_battach = 0;
    for (const SoftConstraint *constraint : softbody->constraints) {
        if (!SoftConstraintIsBuilt(*constraint)) continue;
        const PhysicObject *second = SoftConstraintGetSecond(*constraint);
        if (second && second->collision_object && ignores_second(*constraint))
            shape->m_collisionDisabledObjects.push_back(second->collision_object);
        if (const AnchorConstraint *anchor = get_anchor(*constraint))
            get_node(*anchor, anchor->node)->m_battach = 1;
    }
}

void SoftBodyMoveAnchors(SoftBody *softbody) {
    for (const SoftConstraint *constraint : softbody->constraints) {
        AnchorConstraint *anchor = get_anchor(*constraint);
        if (anchor) set_place(anchor);
    }
}

static btRigidBody *get_body(const AnchorConstraint &anchor) {
    return anchor.second.body ? anchor.second.body->bullet_rigidbody : &btTypedConstraint::getFixedBody();
}

void SoftBodyHoldAnchors(SoftBody *softbody) {
    SoftShape *shape = SoftBodyGetShape(softbody);
    shape->m_anchors.resizeNoInitialize(0);
    for (SoftConstraint *constraint : softbody->constraints) {
        AnchorConstraint *anchor = get_anchor(*constraint);
        btSoftBody::Node *node = anchor && anchor->enabled ? get_node(*anchor, anchor->node) : nullptr;
        btRigidBody *body = node ? get_body(*anchor) : nullptr;
        if (!body) continue;
        btVector3 place = BulletVector(anchor->second.body ? anchor->pivotB : anchor->place + anchor->pivotB);
        if (anchor->influence >= 1) {
            node->m_x = body->getWorldTransform() * place;
            node->m_v = (node->m_x - node->m_q) * shape->m_sst.isdt; // the velocity solver starts from it
            if (!node->m_im) continue;
            anchor->saved_inverse_mass = node->m_im;
            set_inverse_mass(*anchor, node, 0);
        } else if (node->m_im + body->getInvMass() > 0) { // Bullet divides by it
            btSoftBody::Anchor *pulled = &shape->m_anchors.expandNonInitializing();
            pulled->m_node = node;
            pulled->m_body = body;
            pulled->m_local = place;
            pulled->m_influence = anchor->influence;
        }
    }
}

bool SoftBodyIsTied(const SoftBody &softbody) {
    return std::ranges::any_of(softbody.constraints, [](const SoftConstraint *constraint) {
        const PhysicObject *second = SoftConstraintGetSecond(*constraint);
        const btRigidBody *body = second ? second->bullet_rigidbody : nullptr;
        return constraint->enabled && body && !body->isStaticOrKinematicObject();
    });
}

static bool is_anchored(const SoftBody &softbody, int32_t node) {
    return std::ranges::any_of(softbody.constraints, [node](const SoftConstraint *constraint) {
        const AnchorConstraint *anchor = get_anchor(*constraint);
        return anchor && anchor->node == node;
    });
}

// Of a skinned mesh those of the selected bones.
static bool is_wanted(const PhysicObject &touched, const Object *other) {
    if (!other) return true;
    if (touched.object != other) return false;
    return !ObjectGetBone(*other, 0) ||
           (touched.owner == kOwnerBone && static_cast<const Bone *>(touched.part)->flags & kBoneSelected);
}

int32_t SoftBodyAnchorContacts(SoftBody *softbody, const Object *other, float influence, bool with_static) {
    const SoftShape *shape = SoftBodyGetShape(softbody);
    const PhysicObject &own = *softbody->physicobject;
    mat4 to_object = mat4_inverse(own.object->model_matrix);
    int32_t made = 0;
    for (int i = 0; shape && i < shape->m_rcontacts.size(); ++i) {
        const btRigidBody *body = btRigidBody::upcast(shape->m_rcontacts[i].m_cti.m_colObj);
        if (!body || (body->isStaticOrKinematicObject() && !with_static)) continue;
        const PhysicObject &touched = *static_cast<PhysicObject *>(body->getUserPointer());
        const btSoftBody::Node *node = shape->m_rcontacts[i].m_node;
        if (!is_wanted(touched, other) || is_anchored(*softbody, int32_t(node - &shape->m_nodes[0])) ||
            !PhysicLayersMeet(own.collisionlayer_mask, own.collisionlayer_filter, touched.collisionlayer_mask,
                              touched.collisionlayer_filter))
            continue;
        auto *anchor = static_cast<AnchorConstraint *>(SoftBodyAddConstraint(softbody, "", kAnchor));
        if (!anchor) break;
        AnchorConstraintSetRigidBodyB(anchor, touched.rigidbody);
        anchor->pivotA = Vec3MulMat4(BulletToVec3(node->m_x), to_object);
        anchor->pivotB = BulletToVec3(body->getWorldTransform().invXform(node->m_x));
        anchor->influence = influence;
        SoftConstraintBuild(anchor);
        ++made;
    }
    return made;
}

// Nothing when the other object isn't there any more.
static void write_second(const PhysicObject &second, const char *member, const char *part, LuaText *text) {
    LuaTextPrint(text, "if %s then cst.%s=%s%s end\n", PhysicObjectGetPathTest(second), member,
                 PhysicObjectGetPath(second), part);
}

static void write_anchor(const AnchorConstraint &anchor, const PhysicObject *second, LuaText *text) {
    LuaTextMembers(text, "cst", {{"pivotA", anchor.pivotA}});
    if (second) write_second(*second, "rigidbodyB", ".rigidbody", text);
    LuaTextMembers(text, "cst",
                   {{"pivotB", anchor.pivotB},
                    {"collision_between_bodies", anchor.collision_between_bodies},
                    {"influence", anchor.influence}});
}

static void write_joint(const JointConstraint &joint, const PhysicObject *second, LuaText *text) {
    bool is_linear = joint.data.type == kLinearJoint;
    LuaTextMembers(text, "cst", {{is_linear ? "pivotA" : "axisA", joint.pivotA}});
    if (second) write_second(*second, "physicobjectB", "", text);
    LuaTextMembers(text, "cst",
                   {{is_linear ? "pivotB" : "axisB", joint.pivotB},
                    {"collision_between_bodies", joint.collision_between_bodies}});
    LuaTextPrint(text, "cst:SetSettings(%f,%f,%f)\n", joint.cfm, joint.erp, joint.split);
}

static void write(const SoftConstraint &constraint, LuaText *text) {
    Named shown = utils_text_name(constraint);
    LuaTextLocal(text, "sbc", "pob.softbody:AddConstraint(%q,%d)", &shown, constraint.data.type);
    if (*constraint.name != *shown.name) LuaTextPrint(text, "sbc.name=%q\n", constraint.name);
    LuaTextMembers(text, "sbc", {{"enabled", constraint.enabled}});
    LuaTextPrint(text, "--{{\nsbc.draw_size=%f\n--}}\n", constraint.draw_size);
    LuaTextLocal(text, "cst", "sbc.data.%s", kKinds[constraint.data.type].member);
    const PhysicObject *second = SoftConstraintGetSecond(constraint);
    if (constraint.data.type == kPin) LuaTextMembers(text, "cst", {{"pivotA", constraint.pivotA}});
    if (const AnchorConstraint *anchor = get_anchor(constraint)) write_anchor(*anchor, second, text);
    if (const JointConstraint *joint = get_joint(constraint)) write_joint(*joint, second, text);
    LuaTextPrint(text, "sbc:Build()\n");
}

void SoftBodyWriteConstraints(const SoftBody &softbody, LuaText *text) {
    for (const SoftConstraint *constraint : softbody.constraints) {
        if (!SoftConstraintGetSecond(*constraint)) write(*constraint, text);
    }
}

void SoftBodyWriteTies(const SoftBody &softbody, LuaText *text) {
    for (const SoftConstraint *constraint : softbody.constraints) {
        if (!SoftConstraintGetSecond(*constraint)) continue;
        LuaTextItem(text);
        LuaTextLocal(text, "pob", "%s", PhysicObjectGetPath(*softbody.physicobject));
        write(*constraint, text);
    }
}
