#include "objs/physics/tuvo_softbody.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/mesh/tuvo_convexhull.h"
#include "objs/mesh/tuvo_dynamicmesh.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_rigidconstraint.h"
#include "objs/physics/tuvo_softcluster.h"
#include "objs/physics/tuvo_softconstraint.h"
#include "objs/physics/tuvo_world.h"

static DynamicMesh *get_mesh(const SoftBody &softbody) {
    return ObjectGetData<DynamicMesh>(softbody.physicobject->object);
}

SoftShape *SoftBodyGetShape(const SoftBody *softbody) {
    return static_cast<SoftShape *>(softbody->physicobject->bullet_softbody);
}

bool PhysicObjectIsSoft(const PhysicObject *physicobject) { return physicobject->softbody; }

SoftBody *PhysicObjectAddSoftBody(PhysicObject *physicobject) {
    DynamicMesh *mesh = ObjectGetData<DynamicMesh>(physicobject->object);
    if (physicobject->softbody || !mesh || physicobject->owner != kOwnerObject) return physicobject->softbody;
    physicobject->object->flags &= ~kObjectSticky;
    SoftBody *softbody = physicobject->softbody = new SoftBody;
    softbody->physicobject = physicobject;
    if (mesh->mesh) softbody->physicmaterials.resize(mesh->mesh->geometry.primitive_names.size());
    return softbody;
}

void SoftBodyFree(SoftBody *softbody) {
    SoftBodyRemoveConstraint(softbody, nullptr);
    if (DynamicMesh *mesh = get_mesh(*softbody)) mesh->draped.clear();
    softbody->physicmaterials.clear();
    softbody->bending_physicmaterial.hold(nullptr);
    RefFree(softbody);
}

// The engine's order isn't Bullet's.
static btSoftBody::eAeroModel::_ get_aero_model(SoftBody *softbody) {
    using Model = btSoftBody::eAeroModel;
    static constexpr Model::_ kModels[] = {Model::V_OneSided,         Model::V_Point,    Model::V_TwoSided,
                                           Model::V_TwoSidedLiftDrag, Model::F_OneSided, Model::F_TwoSided,
                                           Model::F_TwoSidedLiftDrag};
    if (softbody->aero_model < 0 || size_t(softbody->aero_model) >= std::size(kModels))
        softbody->aero_model = 0;
    return kModels[softbody->aero_model];
}

static int get_collisions(SoftBody *softbody) {
    using Collision = btSoftBody::fCollision;
    int32_t *type = &softbody->rigid_collision_type;
    if (*type != kRigidSoftSDF && *type != kRigidSoftClusters) *type = kRigidSoftDisabled;
    return (*type == kRigidSoftSDF ? Collision::SDF_RS : 0) |
           (*type == kRigidSoftClusters ? Collision::CL_RS : 0) |
           (softbody->soft_collision ? Collision::VF_SS : 0) |
           (softbody->soft_clusters_collision ? Collision::CL_SS : 0) |
           (softbody->clusters_self_collision ? Collision::CL_SELF : 0);
}

static void apply_solver(const SoftBody &softbody, btSoftBody::Config *config) {
    config->piterations = softbody.position_iterations;
    config->citerations = softbody.cluster_iterations;
    config->viterations = softbody.velocity_solver ? softbody.velocity_iterations : 0;
    config->diterations = softbody.drift_iterations;
    config->kVCF = softbody.drift_interpolation;
    config->kDP = softbody.damping_coefficient;
    config->kDG = softbody.drag_coefficient;
    config->kLF = softbody.lift_coefficient;
    config->kPR = softbody.pressure_coefficient;
    config->kVC = softbody.volume_conservation;
    config->kMT = softbody.volume_pose_matching;
    config->kAHR = softbody.anchor_hardness;
}

static void apply_contacts(const SoftBody &softbody, btSoftBody::Config *config) {
    config->kDF = softbody.friction;
    config->kCHR = softbody.rigid_contact_hardness;
    config->kKHR = softbody.kinetic_contact_hardness;
    config->kSHR = softbody.soft_contact_hardness;
    config->kSRHR_CL = softbody.clusters_rigid_contact_hardness;
    config->kSKHR_CL = softbody.clusters_kinetic_contact_hardness;
    config->kSSHR_CL = softbody.clusters_soft_contact_hardness;
    config->kSR_SPLT_CL = softbody.clusters_rigid_impulse_split;
    config->kSK_SPLT_CL = softbody.clusters_kinetic_impulse_split;
    config->kSS_SPLT_CL = softbody.clusters_soft_impulse_split;
}

void SoftBodyApply(SoftBody *softbody) {
    SoftShape *shape = SoftBodyGetShape(softbody);
    if (!shape) return;
    using Solver = btSoftBody::eSolverPresets;
    shape->setSolver(softbody->velocity_solver ? Solver::Velocities : Solver::Positions);
    apply_solver(*softbody, &shape->m_cfg);
    apply_contacts(*softbody, &shape->m_cfg);
    shape->m_cfg.aeromodel = get_aero_model(softbody);
    shape->m_cfg.collisions = get_collisions(softbody);
    shape->m_sleepingThreshold = softbody->sleeping_threshold;
    shape->gravity = BulletVector(softbody->gravity);
    shape->setWindVelocity(BulletVector(softbody->wind_velocity));
}

btSoftBody *SoftBodyNewShape(SoftBody *softbody) {
    ProfilerZone zone("physicobject_create_softbody");
    SoftShape *shape = new SoftShape(softbody, &WorldGetSoftInfo());
    shape->getCollisionShape()->setMargin(softbody->margin);
    shape->forceActivationState(softbody->default_state);
    softbody->revision = get_mesh(*softbody)->revision - 1;
    return shape;
}

// The mesh as its points and the triangles between them. Side files may have to run, which are scripts.
static Geometry *get_geometry(const SoftBody &softbody) {
    DynamicMesh *mesh = get_mesh(softbody);
    if (!mesh->mesh || !GeometryBuildConvexHull(&mesh->mesh->geometry)) return nullptr;
    return mesh->mesh ? &mesh->mesh->geometry : nullptr;
}

// Where the points are when nothing deforms the mesh.
static std::vector<vec3> get_rest(Geometry *geometry, const mat4 &place) {
    std::vector<vec3> points = geometry_hull_points(*geometry, geometry_need_vertices(geometry, false));
    for (vec3 &point : points) point = Vec3MulMat4(point, place);
    return points;
}

// Scripts hear of contacts when nodes have moved for the step that is under way. What counts from then on is
// how far, so whoever changes that has to move them on.
static bool is_in_step() { return app_world && app_world->is_stepping; }

static void move_on(SoftShape *shape) {
    for (int i = 0; is_in_step() && i < shape->m_nodes.size(); ++i) {
        btSoftBody::Node *node = &shape->m_nodes[i];
        if (node->m_im > 0) node->m_x += node->m_v * shape->m_sst.sdt;
    }
}

static void build_shape(SoftBody *softbody, const mat4 &place) {
    ProfilerZone zone("physicobject_create_soft_shape");
    RefHold hold;
    for (size_t i = softbody->constraints.count; i-- > 0;) softconstraint_unlink(softbody->constraints[i]);
    std::vector<vec3> points;
    std::span<const uint32_t> corners;
    std::span<const uint16_t> primitives;
    if (Geometry *geometry = get_geometry(*softbody)) {
        points = get_rest(geometry, place);
        if (const TriangleMeshData *triangles = GeometryBuildTriangleMesh(geometry)) {
            corners = SideDataItems<uint32_t>(triangles->indices);
            primitives = SideDataItems<uint16_t>(triangles->primitive_numbers);
        }
    }
    SoftShape *shape = SoftBodyGetShape(softbody);
    SoftShapeBuild(shape, points, corners, primitives, softbody->physicmaterials.size() + 1);
    SoftShapeBend(shape, softbody->bending_constraints);
    if (softbody->randomize_constraints) SoftShapeShuffle(shape);
    SoftShapeSetMass(shape, softbody->mass, softbody->weighted_mass);
    SoftBodyUpdatePose(softbody);
    SoftBodyBuildClusters(softbody);
    for (size_t i = softbody->constraints.count; i-- > 0;) SoftConstraintBuild(softbody->constraints[i]);
    move_on(shape);
}

void SoftBodyBuild(SoftBody *softbody) {
    SoftBodyApply(softbody);
    uint32_t revision = get_mesh(*softbody)->revision;
    if (std::exchange(softbody->revision, revision) == revision) return;
    PhysicObject *physicobject = softbody->physicobject;
    physicobject->initial_transform = physicobject->object->model_matrix;
    build_shape(softbody, physicobject->object->model_matrix);
}

void SoftBodyPlace(SoftBody *softbody, const mat4 &place) {
    SoftShape *shape = SoftBodyGetShape(softbody);
    RefHold hold;
    Geometry *geometry = get_geometry(*softbody);
    std::vector<vec3> points = geometry ? get_rest(geometry, place) : std::vector<vec3>();
    if (points.size() != size_t(shape->m_nodes.size())) return; // of another mesh
    SoftShapesForget(shape);
    SoftShapePlace(shape, points);
    SoftBodyUpdatePose(softbody);
    SoftBodyMoveAnchors(softbody);
    move_on(shape);
}

// Materials may have become stiffer.
static void update_stiffness(const SoftBody &softbody, SoftShape *shape) {
    auto update = [shape](const PhysicMaterial *physicmaterial, btSoftBody::Material *material) {
        if (!physicmaterial || material->m_kLST == physicmaterial->linear_stiffness) return;
        material->m_kLST = physicmaterial->linear_stiffness;
        shape->m_bUpdateRtCst = true;
    };
    int last = shape->m_materials.size() - 1;
    for (int i = 0; i < last && size_t(i) < softbody.physicmaterials.size(); ++i)
        update(softbody.physicmaterials[size_t(i)], shape->m_materials[i]);
    update(softbody.bending_physicmaterial, shape->m_materials[last]);
}

// Rigid bodies are shown where they are by now, seconds after the last step. So is what hangs on them.
static float get_delay(const SoftBody &softbody) {
    return WorldHasPhysicObject(softbody.physicobject) ? app_world->bullet->dynamics.get_delay() : 0;
}

void SoftBodyFollow(SoftBody *softbody) {
    SoftShape *shape = SoftBodyGetShape(softbody);
    if (!shape || !shape->m_nodes.size()) return;
    Object *object = softbody->physicobject->object;
    btVector3 center = SoftShapeGetBox(*shape, get_delay(*softbody)).Center();
    object->model_matrix.r3 = Vec3ToVec4(BulletToVec3(center), 1);
    // It turns as it was put. Constraints turn it further, and will do so again.
    mat4 basis = physic_owners[kOwnerObject].get_basis(*softbody->physicobject);
    ObjectFollowPlace(object, mat4_set_loc(basis, BulletToVec3(center)));
    update_stiffness(*softbody, shape);
    if (!shape->isActive() && !get_mesh(*softbody)->draped.empty()) return;
    softbody->is_written = true;
    SoftBodyUpdate(softbody);
    SoftBodyUpdateBounds(softbody);
}

void SoftBodyUpdate(SoftBody *softbody) {
    ProfilerZone zone("btSoftBodyUpdate");
    const SoftShape *shape = SoftBodyGetShape(softbody);
    DynamicMesh *mesh = get_mesh(*softbody);
    const Geometry *geometry = shape ? get_geometry(*softbody) : nullptr;
    int count = shape ? shape->m_nodes.size() : 0;
    bool fits = geometry && SideDataItems<vec3>(geometry->convex_hull.points).size() == size_t(count);
    mesh->draped.resize(fits ? size_t(count) : 0); // nothing of another mesh
    mat4 to_object = mat4_inverse(softbody->physicobject->object->model_matrix);
    float delay = get_delay(*softbody);
    for (size_t i = 0; i < mesh->draped.size(); ++i) {
        const btSoftBody::Node &node = shape->m_nodes[int(i)];
        vec3 place = BulletToVec3(node.m_x + node.m_v * delay);
        mesh->draped[i] = {Vec3MulMat4(place, to_object), BulletToVec3(node.m_n)};
    }
    mesh->is_draped_anew = true;
}

void SoftBodyUpdateBounds(SoftBody *softbody) {
    const SoftShape *shape = SoftBodyGetShape(softbody);
    if (!shape || !shape->m_nodes.size()) return;
    ProfilerZone zone("SoftBodyUpdateBounds");
    btDbvtVolume box = SoftShapeGetBox(*shape, get_delay(*softbody));
    box.Expand({softbody->margin, softbody->margin, softbody->margin});
    ObjectSetWorldBox(softbody->physicobject->object, BulletToVec3(box.Mins()), BulletToVec3(box.Maxs()));
}

bool SoftBodyRestore(SoftBody *softbody) {
    SoftShape *shape = SoftBodyGetShape(softbody);
    if (!shape || !shape->m_nodes.size() || VecIsZero(*SoftBodyGetVelocity(softbody, -1))) return false;
    if (!get_mesh(*softbody)->mesh || !std::exchange(softbody->is_written, false)) return false;
    ProfilerZone zone("SoftBodyRestore");
    mat4 *place = &softbody->physicobject->object->model_matrix;
    place->r3 = Vec3ToVec4(SoftShapeGetCenter(*shape), 1);
    SoftBodyPlace(softbody, *place);
    SoftBodyClearForces(softbody);
    SoftBodyClearVelocities(softbody);
    SoftBodyActivate(softbody, true);
    return true;
}

void SoftBodySetMargin(SoftBody *softbody, float margin) {
    softbody->margin = margin;
    if (SoftShape *shape = SoftBodyGetShape(softbody)) SoftShapeSetMargin(shape, margin);
}

void SoftBodyUpdateMass(SoftBody *softbody, float mass, bool weighted) {
    softbody->mass = mass;
    softbody->weighted_mass = weighted;
    if (SoftShape *shape = SoftBodyGetShape(softbody)) SoftShapeSetMass(shape, mass, weighted);
}

void SoftBodyGenerateBendingConstraints(SoftBody *softbody, int32_t distance) {
    ProfilerZone zone("SoftBodyGenerateBendingConstraints");
    softbody->bending_constraints = distance == kOptimized || distance == kRegular ? distance : kDoNotUse;
    SoftShape *shape = SoftBodyGetShape(softbody);
    if (!shape) return;
    SoftShapeBend(shape, softbody->bending_constraints);
    if (softbody->bending_constraints && softbody->randomize_constraints) SoftShapeShuffle(shape);
}

void SoftBodyRandomizeConstraints(SoftBody *softbody, bool on) {
    ProfilerZone zone("SoftBodyRandomizeConstraints");
    softbody->randomize_constraints = on;
    if (SoftShape *shape = SoftBodyGetShape(softbody); shape && on) SoftShapeShuffle(shape);
}

void SoftBodyUpdatePose(SoftBody *softbody) {
    ProfilerZone zone("SoftBodySetPose");
    SoftShape *shape = SoftBodyGetShape(softbody);
    if (shape) SoftShapeSetPose(shape, softbody->pose_volume, softbody->pose_frame);
}

void SoftBodySetPhysicMaterial(SoftBody *softbody, uint16_t index, PhysicMaterial *physicmaterial) {
    if (get_mesh(*softbody)->mesh.missing && index >= softbody->physicmaterials.size())
        softbody->physicmaterials.resize(index + size_t(1)); // nobody knows how many it had
    if (index < softbody->physicmaterials.size()) softbody->physicmaterials[index] = physicmaterial;
}

void SoftBodySetBendingConstraintPhysicMaterial(SoftBody *softbody, PhysicMaterial *physicmaterial) {
    softbody->bending_physicmaterial = physicmaterial;
    SoftShape *shape = SoftBodyGetShape(softbody);
    if (!shape) return;
    shape->m_materials[shape->m_materials.size() - 1]->m_kLST = 1;
    shape->m_bUpdateRtCst = true;
}

// Whoever hangs on clusters looks for them again.
static void clusters_changed(SoftBody *softbody) {
    PhysicObjectTell(softbody->physicobject, PhysicNews::kBuilt);
    for (SoftConstraint *constraint : softbody->constraints) {
        if (constraint->data.type >= kLinearJoint && SoftConstraintIsBuilt(*constraint))
            SoftConstraintBuild(constraint);
    }
}

// Clusters cost, so there are none unless something meets them.
static void update_clusters(SoftBody *softbody, bool anew) {
    SoftShape *shape = SoftBodyGetShape(softbody);
    if (!shape) return;
    bool wants = softbody->rigid_collision_type == kRigidSoftClusters || softbody->soft_clusters_collision;
    bool has = shape->m_clusters.size();
    if (wants ? has && !anew : !has) return;
    ProfilerZone zone("SoftBodyBuildClusters");
    if (wants) {
        SoftShapeMakeClusters(shape, softbody->clusters_generation, softbody->clusters_refine_pass);
        SoftBodySetClusterSettings(softbody, -1, softbody->clusters);
    } else {
        SoftShapeFreeClusters(shape);
    }
    clusters_changed(softbody);
}

void SoftBodyBuildClusters(SoftBody *softbody) { update_clusters(softbody, true); }

void SoftBodyUpdateCollisions(SoftBody *softbody) {
    SoftBodyApply(softbody);
    update_clusters(softbody, false);
}

static void set_cluster(btSoftBody::Cluster *cluster, const ClusterSettings &settings) {
    cluster->m_matching = settings.matching;
    cluster->m_ldamping = settings.linear_damping;
    cluster->m_adamping = settings.angular_damping;
    cluster->m_ndamping = settings.node_damping;
    cluster->m_selfCollisionImpulseFactor = settings.self_collision_impulse_factor;
    cluster->m_maxSelfCollisionImpulse = settings.self_max_collision_impulse;
}

bool SoftBodySetClusterSettings(SoftBody *softbody, int32_t index, const ClusterSettings &settings) {
    ProfilerZone zone("SoftBodySetClusterSettings");
    SoftShape *shape = SoftBodyGetShape(softbody);
    int count = shape ? shape->m_clusters.size() : 0;
    if (index >= count) return false;
    if (index < 0) softbody->clusters = settings;
    for (int i = 0; i < count; ++i) {
        if (index < 0 || i == index) set_cluster(shape->m_clusters[i], settings);
    }
    return true;
}

NodeInfo SoftBodyGetNodeInfo(const SoftBody *softbody, uint32_t index) {
    const SoftShape *shape = SoftBodyGetShape(softbody);
    if (!shape || index >= uint32_t(shape->m_nodes.size())) return {};
    const btSoftBody::Node &node = shape->m_nodes[int(index)];
    return {BulletToVec3(node.m_x), BulletToVec3(node.m_n), BulletToVec3(node.m_v),
            BulletToVec3(node.*kNodeForce), shape->getMass(int(index))};
}

int32_t SoftBodyGetClosestNode(const SoftBody *softbody, vec3 place, bool local) {
    ProfilerZone zone("SoftBodyGetClosestNode");
    const SoftShape *shape = SoftBodyGetShape(softbody);
    if (local) place = Vec3MulMat4(place, softbody->physicobject->object->model_matrix);
    float best = 1e9f;
    int32_t found = -1;
    for (int i = shape ? shape->m_nodes.size() : 0; i-- > 0;) {
        float distance = VecSquaredLength(BulletToVec3(shape->m_nodes[i].m_x) - place);
        if (distance < best) best = distance, found = i;
    }
    return found;
}

bool SoftBodySetMass(SoftBody *softbody, uint32_t node, float mass) {
    SoftShape *shape = SoftBodyGetShape(softbody);
    if (!shape || node >= uint32_t(shape->m_nodes.size())) return false;
    shape->setMass(int(node), mass);
    return true;
}

PhysicMaterial *SoftBodyFindMaterial(const SoftBody *softbody, int32_t index) {
    const SoftShape *shape = SoftBodyGetShape(softbody);
    const btSoftBody::Node *node = &shape->m_nodes[index];
    for (int i = shape->m_links.size(); i-- > 0;) {
        const btSoftBody::Link &link = shape->m_links[i];
        if (link.m_n[0] != node && link.m_n[1] != node) continue;
        size_t slot = size_t(shape->m_materials.findLinearSearch(link.m_material));
        if (slot < softbody->physicmaterials.size()) return softbody->physicmaterials[slot];
    }
    return nullptr;
}

int32_t SoftBodyGetActivationState(const SoftBody *softbody) {
    const SoftShape *shape = SoftBodyGetShape(softbody);
    return shape ? shape->getActivationState() : int32_t(kDeactivated);
}

void SoftBodyActivate(SoftBody *softbody, bool force) { sleep_end(SoftBodyGetShape(softbody), force); }

void SoftBodySetActivationState(SoftBody *softbody, ActivationState state) {
    if (SoftShape *shape = SoftBodyGetShape(softbody)) shape->setActivationState(state);
}

// Forces and velocities go the same ways.
using Motion = btVector3 btSoftBody::Node::*;
static constexpr Motion kForce = kNodeForce, kVelocity = &btSoftBody::Node::m_v;

static void set(SoftShape *shape, btSoftBody::Node *node, Motion motion, const btVector3 &value) {
    btVector3 gain = value - node->*motion;
    node->*motion = value;
    if (!is_in_step() || node->m_im <= 0) return;
    float dt = shape->m_sst.sdt;
    if (motion == kForce) node->m_v += gain *= node->m_im * dt;
    node->m_x += gain * dt;
}

// Held nodes stay as they are; one that is named can't be set then.
static bool change(SoftBody *softbody, int32_t index, Motion motion, vec3 value, bool adds) {
    SoftShape *shape = SoftBodyGetShape(softbody);
    if (!shape || index >= shape->m_nodes.size()) return false;
    if (motion == kForce) physicobject_renew_forces(softbody->physicobject);
    bool arrives = index < 0 || adds;
    int last = index < 0 ? shape->m_nodes.size() - 1 : index;
    for (int i = std::max(index, 0); i <= last; ++i) {
        btSoftBody::Node *node = &shape->m_nodes[i];
        if (node->m_im <= 0) continue;
        set(shape, node, motion, (adds ? node->*motion : btVector3(0, 0, 0)) + BulletVector(value));
        arrives = true;
    }
    if (arrives) sleep_disturb(shape);
    return arrives;
}

static vec3 *read(SoftBody *softbody, int32_t index, Motion motion, vec3 *out) {
    const SoftShape *shape = SoftBodyGetShape(softbody);
    if (!shape) return nullptr;
    int count = shape->m_nodes.size();
    if (index >= 0) {
        if (index < count) *out = BulletToVec3(shape->m_nodes[index].*motion);
        return out;
    }
    btVector3 sum(0, 0, 0);
    for (int i = count; i-- > 0;) sum += shape->m_nodes[i].*motion;
    *out = count ? BulletToVec3(sum * (1 / float(count))) : vec3();
    return out;
}

static void clear(SoftBody *softbody, Motion motion) {
    SoftShape *shape = SoftBodyGetShape(softbody);
    if (!shape) return;
    for (int i = 0; i < shape->m_nodes.size(); ++i) set(shape, &shape->m_nodes[i], motion, {0, 0, 0});
    shape->setDeactivationTime(0);
}

void SoftBodyClearForces(SoftBody *softbody) { clear(softbody, kForce); }
void SoftBodyClearVelocities(SoftBody *softbody) { clear(softbody, kVelocity); }

bool SoftBodyAddForce(SoftBody *softbody, int32_t node, vec3 force) {
    return change(softbody, node, kForce, force, true);
}
bool SoftBodySetForce(SoftBody *softbody, int32_t node, vec3 force) {
    return change(softbody, node, kForce, force, false);
}
vec3 *SoftBodyGetForce(SoftBody *softbody, int32_t node) {
    return read(softbody, node, kForce, &softbody->force);
}
bool SoftBodyAddVelocity(SoftBody *softbody, int32_t node, vec3 velocity) {
    return change(softbody, node, kVelocity, velocity, true);
}
bool SoftBodySetVelocity(SoftBody *softbody, int32_t node, vec3 velocity) {
    return change(softbody, node, kVelocity, velocity, false);
}
vec3 *SoftBodyGetVelocity(SoftBody *softbody, int32_t node) {
    return read(softbody, node, kVelocity, &softbody->velocity);
}

SoftConstraint *SoftBodyAddConstraint(SoftBody *softbody, const char *text, int32_t type) {
    if (softbody->constraints.count == UINT16_MAX - 1) return nullptr;
    SoftConstraint *constraint = SoftConstraintNew(softbody, text, type);
    ListAdd(&softbody->constraints, constraint);
    return constraint;
}

bool SoftBodyRemoveConstraint(SoftBody *softbody, SoftConstraint *constraint) {
    return ListFree(&softbody->constraints, constraint, SoftConstraintFree);
}

int32_t SoftBodyGetNumConstraintLinks(const SoftBody *softbody) {
    if (!SoftBodyGetShape(softbody)) return -1;
    return int32_t(std::ranges::count_if(softbody->physicobject->users, [](const PhysicUser *user) {
        return !RigidConstraintOf(*user) &&
               SoftConstraintIsBuilt(*static_cast<const SoftConstraint *>(user->record));
    }));
}

void SoftBodyWriteLua(const SoftBody *softbody, LuaText *text) {
    ScriptSave(text, "sbd", softbody);
    if (uint32_t uid = softbody->bending_physicmaterial.uid())
        LuaTextPrint(text, "sbd:SetBendingConstraintPhysicMaterial(Lib:GetPhysicMaterial(%u))\n", uid);
    for (size_t i = softbody->physicmaterials.size(); i-- > 0;) {
        if (uint32_t uid = softbody->physicmaterials[i].uid())
            LuaTextPrint(text, "sbd:SetPhysicMaterial(%u,Lib:GetPhysicMaterial(%u))\n", uint32_t(i), uid);
    }
}
