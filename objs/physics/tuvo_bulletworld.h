// Bullet's side of the World.
#pragma once

#include "objs/physics/tuvo_bullet.h"
#include "objs/physics/tuvo_mover.h"
#include "objs/physics/tuvo_sleep.h"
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
    void solveConstraints(btContactSolverInfo &info) override; // and notices those that break
    void clearForces() override;                               // once a step was made with them
    void saveKinematicState(btScalar span) override;           // before the steps of an update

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

    WorldMeetings meetings;
    SoftSolver *softbody_solver = nullptr;
    Movers movers;
    struct {                       // the one under way
        float time = 0, delay = 0; // that has passed, and that the last step was behind before
        uint32_t start = 0;        // by world_watch
        float made_up = 0;         // by its steps, in seconds
        bool has_limit = false;    // somebody has set how many steps it makes
    } update;
};

extern uint32_t (*world_watch)(); // how long updates take, in microseconds; tests have a watch of their own

struct BulletWorld {
    BulletWorld();

    btSoftBodyRigidBodyCollisionConfiguration configuration;
    ContactDispatcher dispatcher;
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    SoftSolver softbody_solver;
    DynamicsWorld dynamics;
};
