// Bullet's soft body, built and measured our way: Bullet's own build takes quadratic time, and takes
// stretched links for the new rest lengths whenever a mass changes.
#pragma once

#include "objs/physics/tuvo_bullet.h"

#include <BulletSoftBody/btSoftBody.h>

#include <span>

struct SoftBody;

// What a node has that Bullet needs in deformable bodies only: what pushes it from outside, as long as that
// lasts, and where it was before the step. Bullet uses up its own m_f and m_q within a step.
static constexpr btVector3 btSoftBody::Node::*kNodeForce = &btSoftBody::Node::m_splitv,
                           btSoftBody::Node::*kNodeStart = &btSoftBody::Node::m_vn;

struct SoftShape : btSoftBody {
    SoftShape(SoftBody *softbody, btSoftBodyWorldInfo *info);
    ~SoftShape();

    SoftBody *softbody;            // whose shape it is
    btVector3 gravity = {0, 0, 0}; // its own; zero for the World's
    bool is_loaded = false;        // a free body lies on it, since the last step
};

// Nodes at the points, links along the edges of the triangles, and faces. Everything that it had goes, but
// nodes keep their motion. A triangle has three corners and a material; one that isn't there gives way to the
// first. The last material is for bending links.
void SoftShapeBuild(SoftShape *shape, std::span<const vec3> points, std::span<const uint32_t> corners,
                    std::span<const uint16_t> materials, size_t material_count);
void SoftShapePlace(SoftShape *shape, std::span<const vec3> points); // at rest, with links of that length
btDbvtVolume SoftShapeGetBox(const SoftShape &shape, float later);   // around the nodes, seconds later
vec3 SoftShapeGetCenter(const SoftShape &shape);                     // of that box, now

void SoftShapeFit(SoftShape *shape); // after nodes were moved: bounds and trees
void SoftShapeSetMargin(SoftShape *shape, float margin);
void SoftShapeSetMass(SoftShape *shape, float mass, bool by_area); // of all nodes together; 0 fixes them
void SoftShapeSetPose(SoftShape *shape, bool volume, bool frame);  // its shape is the one to return to
void SoftShapeBend(SoftShape *shape, int distance); // links what is so many links apart, or nothing for 0
void SoftShapeShuffle(SoftShape *shape);            // so that the order of links and faces gives no bias

void SoftShapeRefresh(SoftShape *shape); // after changes of masses and materials, before it is stepped

void SoftShapesForget(const btCollisionObject *object); // all of them, that they touch it
