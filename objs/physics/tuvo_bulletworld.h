// Bullet's side of the World.
#pragma once

#include "objs/physics/tuvo_bullet.h"
#include "objs/physics/tuvo_softsolver.h"
#include "objs/physics/tuvo_worldevents.h"

#include <BulletCollision/btBulletCollisionCommon.h>
#include <BulletDynamics/btBulletDynamicsCommon.h>
#include <BulletSoftBody/btSoftBodyRigidBodyCollisionConfiguration.h>
#include <BulletSoftBody/btSoftRigidDynamicsWorld.h>
#include <span>

struct DynamicsWorld : btSoftRigidDynamicsWorld {
    using btSoftRigidDynamicsWorld::btSoftRigidDynamicsWorld;

    void internalSingleStepSimulation(btScalar step) override; // or not, when the update takes too long
    void predictUnconstraintMotion(btScalar step) override;    // leaves those that sleep alone
    void performDiscreteCollisionDetection() override;         // and tells scripts of it
    void clearForces() override;                               // once a step was made with them

    void detect_all(); // also between those that sleep
    void look_for_contacts();
    void stop_lost_bodies();
    void clear_accumulator() { m_localTime = 0; }
    float get_delay() const { return m_localTime; } // in seconds, that the last step is behind
    // Before an object leaves: the contacts that are foreseen for fast bodies, and what soft bodies remember.
    void forget(const btCollisionObject *object);
    std::span<btActionInterface *> actions() {
        return {m_actions.size() ? &m_actions[0] : nullptr, size_t(m_actions.size())};
    }
    void wake_neighbours(const btCollisionObject *object); // who rests on it
    void wake_touching(btCollisionObject *object); // the same by its shape, quickly, for those that move

    WorldMeetings meetings;
    SoftSolver *softbody_solver = nullptr;
    struct {                    // the one under way
        uint32_t start = 0;     // in microseconds
        float made_up = 0;      // by its steps, in seconds
        bool has_limit = false; // somebody has set how many steps it makes
    } update;
};

struct BulletWorld {
    BulletWorld();

    btSoftBodyRigidBodyCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher;
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    SoftSolver softbody_solver;
    DynamicsWorld dynamics;
};
