#include "objs/physics/tuvo_physicobject.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scene.h"
#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_rigidconstraint.h"
#include "objs/physics/tuvo_softbody.h"
#include "objs/physics/tuvo_world.h"

// Through it Bullet says where it has moved a body. It never asks for one that rests.
struct PhysicMotion : btMotionState {
    explicit PhysicMotion(PhysicObject *moved) : physicobject(moved) {}
    void getWorldTransform(btTransform &out) const override { out = place; }
    void setWorldTransform(const btTransform &moved) override {
        place = moved;
        physicobject->has_moved = physicobject->has_news = true;
        if (physicobject->has_one_moved) *physicobject->has_one_moved = true;
    }

    PhysicObject *physicobject;
    btTransform place = btTransform::getIdentity();
};

static PhysicMotion *get_motion(const PhysicObject &physicobject) {
    return static_cast<PhysicMotion *>(physicobject.bullet_rigidbody->getMotionState());
}

void PhysicUserSetBody(PhysicUser *user, PhysicObject *body) {
    if (user->body) std::erase(user->body->users, user);
    user->body = body;
    if (body) body->users.push_back(user);
}

void PhysicObjectTell(PhysicObject *physicobject, PhysicNews news) {
    if (RigidBody *rigidbody = physicobject->rigidbody) {
        for (RigidConstraint *constraint : rigidbody->constraints) RigidConstraintHear(constraint, news);
    }
    for (size_t i = physicobject->users.size(); i-- > 0;) {
        PhysicUser *user = physicobject->users[i];
        user->hear(user->record, news);
    }
}

PhysicObject *PhysicObjectNew(Object *object, PhysicOwnerKind owner, void *part, int32_t part_index) {
    PhysicObject *physicobject = new PhysicObject;
    physicobject->object = object;
    physicobject->owner = owner;
    physicobject->part = part;
    physicobject->part_index = part_index;
    return physicobject;
}

// Bullet's own objects end, but not the shapes.
static void strip(PhysicObject *physicobject) {
    if (!physicobject->collision_object) return;
    PhysicObjectTell(physicobject, PhysicNews::kStripped);
    if (btRigidBody *body = std::exchange(physicobject->bullet_rigidbody, nullptr)) {
        LvmInvalidate(body); // scripts look into it
        delete body->getMotionState();
    }
    physicobject->bullet_softbody = nullptr;
    delete std::exchange(physicobject->collision_object, nullptr);
}

void PhysicObjectFree(PhysicObject *physicobject) {
    WorldRemovePhysicObject(app_world, physicobject);
    if (physicobject->rigidbody) RigidBodyFree(std::exchange(physicobject->rigidbody, nullptr));
    if (physicobject->softbody) SoftBodyFree(std::exchange(physicobject->softbody, nullptr));
    PhysicObjectTell(physicobject, PhysicNews::kEnding);
    strip(physicobject);
    PhysicObjectRemoveCollider(physicobject, nullptr, false);
    delete physicobject->compound_shape;
    RefFree(physicobject);
}

Collider *PhysicObjectAddCollider(PhysicObject *physicobject, const char *text, int32_t type) {
    return ListAddOwned(&physicobject->colliders, ColliderNew(physicobject, text, type), ColliderFree);
}

bool PhysicObjectRemoveCollider(PhysicObject *physicobject, Collider *collider, bool update) {
    if (!ListFree(&physicobject->colliders, collider, ColliderFree)) return false;
    RigidBody *rigidbody = physicobject->rigidbody;
    if (update && rigidbody) RigidBodySetMass(rigidbody, rigidbody->mass, rigidbody->form_factor);
    return true;
}

static void take_colliders(PhysicObject *physicobject, Object *child) {
    List<Collider, uint8_t> *theirs = &child->physicobject->colliders;
    while (theirs->count && physicobject->colliders.count < UINT8_MAX) {
        Collider *collider = (*theirs)[0];
        ColliderFreeShape(collider);
        ListRemoveAt(theirs, 0);
        ListAdd(&physicobject->colliders, collider);
        collider->physicobject = physicobject;
        collider->local_matrix = mat4_mul(child->transform.basis_matrix, collider->local_matrix);
        ColliderStretch(collider, mat4_get_scl(child->transform.basis_matrix));
    }
    if (!theirs->count) ObjectRemovePhysics(child);
}

bool PhysicObjectGenerateColliders(PhysicObject *physicobject, bool keep) {
    if (physicobject->softbody) return false;
    if (!keep) PhysicObjectRemoveCollider(physicobject, nullptr, false);
    size_t count = physicobject->colliders.count;
    for (Object *child : physicobject->object->attachments) {
        if (child->physicobject && child->physicobject->colliders.count) take_colliders(physicobject, child);
    }
    if (physicobject->colliders.count == count) return false;
    PhysicObjectBuild(physicobject);
    return true;
}

void PhysicObjectUpdateDynamicColliders(PhysicObject *physicobject) {
    for (size_t i = physicobject->colliders.count; i-- > 0;) {
        if (physicobject->colliders[i]->dynamic) ColliderDynamicUpdate(physicobject->colliders[i]);
    }
}

RigidBody *PhysicObjectAddRigidBody(PhysicObject *physicobject) {
    if (!physicobject->rigidbody) {
        physicobject->object->flags &= ~kObjectSticky;
        physicobject->rigidbody = RigidBodyNew(physicobject);
    }
    return physicobject->rigidbody;
}

// A single collider that lies where its owner does needs no compound, and then Bullet is faster.
static btCollisionShape *choose_shape(const PhysicObject &physicobject) {
    const List<Collider, uint8_t> &colliders = physicobject.colliders;
    if (physicobject.flags & kPhysicForceCompound || colliders.count != 1 || !colliders[0]->shape)
        return physicobject.compound_shape;
    bool is_in_place = physicobject.compound_shape->getChildTransform(0) == btTransform::getIdentity();
    return is_in_place ? colliders[0]->shape : physicobject.compound_shape;
}

void physicobject_reshape(PhysicObject *physicobject) {
    btCollisionObject *object = physicobject->collision_object;
    if (!object || physicobject->bullet_softbody) return;
    object->setCollisionShape(choose_shape(*physicobject));
    WorldNoteChange(physicobject);
}

static void make_object(PhysicObject *physicobject) {
    bool is_soft = physicobject->softbody, is_rigid = physicobject->rigidbody && !is_soft;
    if (physicobject->collision_object && is_rigid == !!physicobject->bullet_rigidbody &&
        is_soft == !!physicobject->bullet_softbody)
        return;
    strip(physicobject);
    if (is_soft) {
        physicobject->bullet_softbody = SoftBodyNewShape(physicobject->softbody);
        physicobject->collision_object = physicobject->bullet_softbody;
    } else if (is_rigid) {
        physicobject->bullet_rigidbody =
            new btRigidBody(0, new PhysicMotion(physicobject), physicobject->compound_shape);
        physicobject->collision_object = physicobject->bullet_rigidbody;
        RigidBodyBuild(physicobject->rigidbody);
    } else {
        physicobject->collision_object = new btCollisionObject;
    }
    physicobject->collision_object->setUserPointer(physicobject);
    PhysicObjectTell(physicobject, PhysicNews::kBuilt);
}

static void set_flag(btCollisionObject *object, int flag, bool on) {
    int flags = object->getCollisionFlags();
    object->setCollisionFlags(on ? flags | flag : flags & ~flag);
}

void PhysicObjectBuild(PhysicObject *physicobject) {
    ProfilerZone zone("PhysicObjectBuild");
    mat4 object_place = ObjectFindPlace(*physicobject->object);
    WorldAbsence absence(physicobject);
    if (physicobject->softbody) {
        physicobject_note_work(physicobject);
        make_object(physicobject);
        ObjectSetModel(physicobject->object, object_place);
        return SoftBodyBuild(physicobject->softbody);
    }
    mat4 place = physic_owners[physicobject->owner].get_place(*physicobject, object_place);
    physicobject->scale = mat4_get_scl(place);
    if (!physicobject->compound_shape) physicobject->compound_shape = new btCompoundShape;
    for (Collider *collider : physicobject->colliders) ColliderBuild(collider);
    make_object(physicobject);
    physicobject_reshape(physicobject);
    if (RigidBody *rigidbody = physicobject->rigidbody)
        RigidBodySetMass(rigidbody, rigidbody->mass, rigidbody->form_factor);
    PhysicObjectSetTransform(physicobject, place, true);
    physicobject_note_work(physicobject);
    PhysicObjectApplySurface(physicobject);
    PhysicObjectSetMaterialCallback(physicobject, physicobject->flags & kPhysicMaterialCallback);
}

// The length of a turned axis is never quite the same.
static bool is_near(vec3 a, vec3 b) { return VecDistance(a, b) <= 1e-5f * VecMagnitude(b); }

// Bodies are seen a part of a step ahead of where they are. What a script leaves as it is seen, as the place
// of a hero whom it turns, stays where it is: he would gain that part in every frame.
static btTransform leave_rest(btTransform to, const btTransform &seen, const btTransform &real) {
    bool is_turned = false;
    for (int axis = 0; axis < 3; ++axis) {
        if (to.getOrigin()[axis] == seen.getOrigin()[axis]) to.getOrigin()[axis] = real.getOrigin()[axis];
        is_turned |= to.getBasis()[axis].distance2(seen.getBasis()[axis]) > 1e-10f;
    }
    if (!is_turned) to.setBasis(real.getBasis());
    return to;
}

void PhysicObjectSetTransform(PhysicObject *physicobject, const mat4 &place, bool initial) {
    ProfilerZone zone("PhysicObjectSetTransform");
    if (!mat4_is_finite(place)) return; // Bullet would spread it to all that the body meets
    if (initial) physicobject->initial_transform = place;
    btCollisionObject *object = physicobject->collision_object;
    if (!object) return;
    if (SoftBody *softbody = physicobject->softbody) {
        SoftBodyPlace(softbody, place);
        if (!initial) SoftBodyActivate(softbody, true);
        return PhysicObjectTell(physicobject, PhysicNews::kPlacing);
    }
    physicobject->has_strayed = false;
    if (physicobject->rigidbody && !initial) RigidBodyActivate(physicobject->rigidbody, true);
    if (!initial && !physicobject->has_moved && place == physicobject->place) return;
    vec3 scale = mat4_get_scl(place);
    if (!is_near(scale, physicobject->scale)) {
        physicobject->scale = scale;
        for (Collider *collider : physicobject->colliders) ColliderBuild(collider);
    }
    btTransform to = BulletPlace(place), from = object->getInterpolationWorldTransform();
    if (btRigidBody *body = physicobject->bullet_rigidbody) {
        btTransform seen = std::exchange(get_motion(*physicobject)->place, to);
        if (!initial && PhysicObjectIsFree(physicobject) && !physicobject->object->root)
            to = leave_rest(to, seen, body->getCenterOfMassTransform());
        body->setCenterOfMassTransform(to);
    } else {
        object->setWorldTransform(to);
    }
    // Between the two lies the velocity of a kinematic body. Others would be shown at the former place.
    bool is_pushed = !initial && PhysicObjectIsKinematic(physicobject) && WorldHasPhysicObject(physicobject);
    object->setInterpolationWorldTransform(is_pushed && app_world->continuous ? from : to);
    WorldNoteChange(physicobject, !initial); // who is put somewhere to sleep there mustn't wake later
    physicobject->place = place;
    physicobject->has_moved = false;
    if (physicobject->has_one_moved) *physicobject->has_one_moved = true;
    PhysicObjectTell(physicobject, PhysicNews::kPlacing);
}

void PhysicObjectPut(PhysicObject *physicobject, const mat4 &place, bool initial) {
    PhysicObjectSetTransform(physicobject, place, initial);
    physicobject->has_moved = physicobject->collision_object && !physicobject->softbody;
    physicobject->has_news = physicobject->has_moved;
}

static void clear_forces(PhysicObject *physicobject) {
    if (physicobject->softbody) SoftBodyClearForces(physicobject->softbody);
    if (physicobject->rigidbody) RigidBodyClearForces(physicobject->rigidbody);
}

void PhysicObjectResetTransform(PhysicObject *physicobject) {
    PhysicObjectPut(physicobject, mat4(physicobject->initial_transform), false);
    clear_forces(physicobject);
    if (physicobject->softbody) SoftBodyClearVelocities(physicobject->softbody);
    if (physicobject->rigidbody) RigidBodyClearVelocities(physicobject->rigidbody);
}

void physicobject_renew_forces(PhysicObject *physicobject) {
    if (!app_world || app_world->is_stepping) return; // a step is being made with them
    uint32_t now = app_world->updates;
    if (std::exchange(physicobject->push_time, now) != now) clear_forces(physicobject);
}

static void remove_broken(RigidBody *rigidbody) {
    for (size_t i = rigidbody->constraints.count; i-- > 0;) {
        RigidConstraint *constraint = rigidbody->constraints[i];
        if (RigidConstraintReachBreakingPoint(constraint)) RigidBodyRemoveConstraint(rigidbody, constraint);
    }
}

void physicobject_note_work(PhysicObject *physicobject) {
    static constexpr uint32_t kWork = kRigidBodyKinematic | kRigidBodyRemoveBroken;
    const RigidBody *rigidbody = physicobject->rigidbody;
    physicobject->has_work = physicobject->softbody || (rigidbody && rigidbody->flags & kWork);
    for (const Collider *collider : physicobject->colliders) physicobject->has_work |= collider->dynamic;
}

static mat4 get_place(const PhysicObject &physicobject) {
    return physic_owners[physicobject.owner].get_place(physicobject, physicobject.object->model_matrix);
}

static void work(PhysicObject *physicobject) {
    if (physicobject->softbody) return SoftBodyFollow(physicobject->softbody);
    if (PhysicObjectIsKinematic(physicobject))
        PhysicObjectSetTransform(physicobject, get_place(*physicobject), false);
    if (RigidBody *rigidbody = physicobject->rigidbody;
        rigidbody && rigidbody->flags & kRigidBodyRemoveBroken)
        remove_broken(rigidbody);
}

static bool is_free_of_forces(const PhysicObject &physicobject) {
    return PhysicObjectIsStatic(&physicobject) || !WorldHasPhysicObject(&physicobject);
}

static void follow_owner(PhysicObject *physicobject) {
    mat4 place = get_place(*physicobject);
    if (place != physicobject->place) PhysicObjectSetTransform(physicobject, place, false);
}

static mat4 find_motion(const PhysicObject &physicobject) {
    if (!physicobject.bullet_rigidbody) return physicobject.place;
    return BulletToMat4(get_motion(physicobject)->place, physicobject.scale);
}

std::optional<mat4> PhysicObjectTakeNews(PhysicObject *physicobject) {
    if (!std::exchange(physicobject->has_news, false) || !physicobject->has_moved) return std::nullopt;
    return find_motion(*physicobject);
}

// False when nothing but its owner has moved it.
static bool take_motion(PhysicObject *physicobject) {
    if (!std::exchange(physicobject->has_moved, false)) return false;
    physicobject->place = find_motion(*physicobject);
    return true;
}

void PhysicObjectUpdate(PhysicObject *physicobject) {
    ProfilerZone zone("PhysicObjectUpdate");
    if (!physicobject->collision_object) return;
    if (physicobject->has_work) work(physicobject);
    if (physicobject->bullet_softbody) return;
    bool is_owners = is_free_of_forces(*physicobject);
    if (is_owners) PhysicObjectSettle(physicobject);
    bool has_moved = take_motion(physicobject);
    physicobject->has_strayed |= has_moved;
    if (is_owners && !physicobject->has_strayed) follow_owner(physicobject);
    physic_owners[physicobject->owner].set_place(physicobject, has_moved);
}

void PhysicObjectFollow(PhysicObject *physicobject) {
    physicobject->has_news = false;
    if (PhysicObjectIsKinematic(physicobject)) return; // it is pushed in every update
    PhysicObjectSetTransform(physicobject, physic_owners[physicobject->owner].get_basis(*physicobject),
                             false);
}

static bool is_constrained(const Object *object) {
    while (object && !ObjectIsConstrained(*object)) object = object->root;
    return object;
}

// Who hangs from a hidden one has no updates either.
static bool is_updated(const Object &object) {
    const Object *shown = &object;
    while (shown && shown->flags & kObjectVisible) shown = shown->root;
    return !shown && object.scene->flags & kSceneActive;
}

void PhysicObjectFollowUnseen(PhysicObject *physicobject) {
    const Object &object = *physicobject->object;
    if (!object.scene) return; // its last event has ended that
    if (is_updated(object) || object.flags & kObjectSticky || physicobject->owner != kOwnerObject) return;
    if (physicobject->has_moved && physicobject->has_news) return; // a script has put the body itself there
    if (is_constrained(&object)) return;
    vec3 scale = physicobject->scale;
    PhysicObjectSetTransform(physicobject, ObjectFindPlace(object), false);
    if (physicobject->scale != scale) PhysicObjectUpdateDynamicColliders(physicobject);
}

void PhysicObjectSettle(PhysicObject *physicobject) {
    if (physicobject->owner != kOwnerObject || physicobject->softbody) return;
    if (!take_motion(physicobject) && !physicobject->has_strayed) return;
    physicobject->has_strayed = false;
    ObjectSetModel(physicobject->object, physicobject->place);
    ObjectFollowModel(physicobject->object);
    ObjectUpdateBasis(physicobject->object);
}

bool PhysicObjectIsFree(const PhysicObject *physicobject) {
    return !PhysicObjectIsStatic(physicobject) && !PhysicObjectIsKinematic(physicobject) &&
           WorldHasPhysicObject(physicobject);
}

const mat4 *PhysicObjectGetFreePlace(const PhysicObject *physicobject) {
    if (physicobject->softbody) return &physicobject->object->model_matrix;
    bool is_free = physicobject->has_strayed || PhysicObjectIsFree(physicobject);
    return is_free ? &physicobject->place : nullptr;
}

bool PhysicObjectIsStatic(const PhysicObject *physicobject) {
    if (physicobject->bullet_rigidbody) return physicobject->bullet_rigidbody->isStaticObject();
    if (physicobject->rigidbody) return physicobject->rigidbody->mass == 0;
    return !physicobject->softbody;
}

bool PhysicObjectIsKinematic(const PhysicObject *physicobject) {
    if (physicobject->bullet_rigidbody) return physicobject->bullet_rigidbody->isKinematicObject();
    return physicobject->rigidbody && physicobject->rigidbody->flags & kRigidBodyKinematic;
}

int32_t PhysicObjectGetActivationState(const PhysicObject *physicobject) {
    const btCollisionObject *object = physicobject->collision_object;
    return object ? object->getActivationState() : int32_t(kDeactivated);
}

vec3 PhysicObjectGetVelocity(const PhysicObject *physicobject) {
    const vec3 *velocity = physicobject->softbody    ? SoftBodyGetVelocity(physicobject->softbody, -1)
                           : physicobject->rigidbody ? RigidBodyGetLinearVelocity(physicobject->rigidbody)
                                                     : nullptr;
    return velocity ? *velocity : vec3();
}

void PhysicObjectApplySurface(PhysicObject *physicobject) {
    btCollisionObject *object = physicobject->collision_object;
    if (!object) return;
    object->setFriction(physicobject->friction);
    object->setRestitution(physicobject->restitution);
    WorldNoteChange(physicobject, true);
}

void PhysicObjectSetMaterialCallback(PhysicObject *physicobject, bool on) {
    uint32_t flags = physicobject->flags & ~kPhysicMaterialCallback;
    physicobject->flags = on ? flags | kPhysicMaterialCallback : flags;
    if (physicobject->collision_object)
        set_flag(physicobject->collision_object, btCollisionObject::CF_CUSTOM_MATERIAL_CALLBACK, on);
}
