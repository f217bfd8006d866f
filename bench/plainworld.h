// The bodies and joints of the engine's World again, in one of Bullet's without the engine.
#pragma once

#include "objs/physics/tuvo_bulletworld.h"

#include <memory>
#include <vector>

// Rebuilds a model world of Bullet's and steps it bare, as the measure for the engine's own frame.
// The constructor takes over solver settings and gravity, then the bodies in the model's order,
// then the joints, which find their bodies by that order. After that, update makes one step and
// copies the transforms into places. Collision shapes are shared with the model, so they have to
// live as long as this world steps; motion states, bodies and joints belong to the struct.
struct PlainWorld {
    PlainWorld() { configuration.setConvexConvexMultipointIterations(3, 3); }
    explicit PlainWorld(const DynamicsWorld &model) : PlainWorld() {
        world.getSolverInfo() = const_cast<DynamicsWorld &>(model).getSolverInfo();
        // Gravity comes before the bodies, because addRigidBody hands the world's gravity to the
        // moving bodies it takes in.
        world.setGravity(model.getGravity());
        world.setLatencyMotionStateInterpolation(false);
        const btCollisionObjectArray &objects = model.getCollisionObjectArray();
        for (int i = 0; i < objects.size(); ++i) add(objects[i]);
        for (int i = 0; i < model.getNumConstraints(); ++i) add(*model.getConstraint(i));
        // update writes places[i] for every body, so bodies added by hand need a resize before the
        // next update.
        places.resize(bodies.size());
    }
    // The world is declared above bodies and joints and so is destroyed after them, while it holds
    // plain pointers to both. They are taken out first, joints before the bodies they refer to.
    ~PlainWorld() {
        for (auto &joint : joints) world.removeConstraint(joint.get());
        for (auto &body : bodies) world.removeRigidBody(body.get());
    }

    btRigidBody *add(btCollisionShape *shape, const btTransform &place, float mass,
                     const btVector3 &inertia) {
        motions.push_back(std::make_unique<btDefaultMotionState>(place));
        bodies.push_back(std::make_unique<btRigidBody>(mass, motions.back().get(), shape, inertia));
        return bodies.back().get();
    }
    void add(btCollisionObject *object) {
        const btRigidBody *rigid = btRigidBody::upcast(object);
        btRigidBody *body =
            add(object->getCollisionShape(), object->getWorldTransform(), rigid ? rigid->getMass() : 0,
                rigid ? rigid->getLocalInertia() : btVector3(0, 0, 0));
        if (rigid) {
            body->setDamping(rigid->getLinearDamping(), rigid->getAngularDamping());
            body->setContactProcessingThreshold(rigid->getContactProcessingThreshold());
            body->setCcdMotionThreshold(rigid->getCcdMotionThreshold());
            body->forceActivationState(rigid->getActivationState());
        }
        world.addRigidBody(body, 1, 1);
    }
    // Holds them as they lie.
    void join(btRigidBody *first, btRigidBody *second, const btVector3 &point) {
        btTransform place(btMatrix3x3::getIdentity(), point);
        joints.push_back(std::make_unique<btFixedConstraint>(*first, *second,
                                                             first->getWorldTransform().inverse() * place,
                                                             second->getWorldTransform().inverse() * place));
        world.addConstraint(joints.back().get(), true);
    }
    void add(const btTypedConstraint &joint) {
        // Body i copies object i of the model, so an index from the model's world finds the copy.
        // Both bodies of a joint have to lie in that world.
        auto find = [&](const btRigidBody &body) { return bodies[size_t(body.getWorldArrayIndex())].get(); };
        join(find(joint.getRigidBodyA()), find(joint.getRigidBodyB()),
             joint.getRigidBodyA().getWorldTransform().getOrigin());
    }
    void update(float seconds) {
        world.stepSimulation(seconds, 1, seconds);
        for (size_t i = 0; i < bodies.size(); ++i) {
            btTransform place;
            bodies[i]->getMotionState()->getWorldTransform(place);
            place.getOpenGLMatrix(&places[i].r0.x);
        }
    }

    btSoftBodyRigidBodyCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher{&configuration};
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    btSoftRigidDynamicsWorld world{&dispatcher, &broadphase, &solver, &configuration};
    std::vector<std::unique_ptr<btCollisionShape>> shapes; // of its own
    std::vector<std::unique_ptr<btMotionState>> motions;
    std::vector<std::unique_ptr<btRigidBody>> bodies;
    std::vector<std::unique_ptr<btTypedConstraint>> joints;
    std::vector<mat4> places;
};
