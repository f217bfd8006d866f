// How the World steps soft bodies: with a gravity of their own, held by anchors, and asleep once they are
// slow.
#pragma once

#include <BulletSoftBody/btDefaultSoftBodySolver.h>
#include <BulletSoftBody/btSoftBody.h>

struct SoftSolver : btDefaultSoftBodySolver {
    // Bullet would keep a copy, in which whoever an event removes during a step still is.
    void optimize(btAlignedObjectArray<btSoftBody *> &, bool) override {}

    void predictMotion(btScalar dt) override;
    void solveConstraints(btScalar dt) override;
    void updateSoftBodies() override;
    void processCollision(btSoftBody *softbody, const btCollisionObjectWrapper *other) override;
    void processCollision(btSoftBody *softbody, btSoftBody *other) override;

    void clear_forces();

    btAlignedObjectArray<btSoftBody *> *softbodies = nullptr; // of the World
};
