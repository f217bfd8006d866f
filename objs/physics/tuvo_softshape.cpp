#include "objs/physics/tuvo_softshape.h"

#include "objs/base/tuvo_scope.h"

#include <algorithm>
#include <cassert>
#include <cfloat>
#include <cmath>
#include <cstring>
#include <numeric>
#include <unordered_set>
#include <utility>
#include <vector>

static std::vector<SoftShape *> shapes; // all there are

SoftShape::SoftShape(SoftBody *owner, btSoftBodyWorldInfo *info) : btSoftBody(info), softbody(owner) {
    shapes.push_back(this);
    m_sst.sdt = 1.0f / 60; // until its first step: others divide by it
    m_sst.isdt = 60;
}

SoftShape::~SoftShape() {
    SoftShapesForget(this);
    std::erase(shapes, this);
}

template <class T> static bool lies_in(const btAlignedObjectArray<T> &items, const T *item) {
    return items.size() && item >= &items[0] && item <= &items[items.size() - 1];
}

void SoftShapesWake(const btCollisionObject *object) {
    for (SoftShape *shape : shapes) {
        for (int i = 0; i < shape->m_rcontacts.size(); ++i) {
            if (shape->m_rcontacts[i].m_cti.m_colObj == object) shape->activate();
        }
    }
}

void SoftShapesForget(const btCollisionObject *object) {
    const btSoftBody *soft = btSoftBody::upcast(object);
    auto is_part = [&](const btSoftBody::Body &body) {
        return body.m_collisionObject == object || body.m_rigid == object ||
               (body.m_soft && soft &&
                soft->m_clusters.findLinearSearch(body.m_soft) < soft->m_clusters.size());
    };
    for (SoftShape *shape : shapes) {
        bullet_remove_if(&shape->m_rcontacts, [&](const btSoftBody::RContact &contact) {
            return shape == soft || contact.m_cti.m_colObj == object;
        });
        bullet_remove_if(&shape->m_scontacts, [&](const btSoftBody::SContact &contact) {
            return soft && (shape == soft || lies_in(soft->m_faces, contact.m_face));
        });
        bullet_remove_if(&shape->m_joints, [&](btSoftBody::Joint *joint) {
            bool is_over = joint->Type() == btSoftBody::Joint::eType::Contact &&
                           (is_part(joint->m_bodies[0]) || is_part(joint->m_bodies[1]));
            if (is_over) btAlignedFree(joint);
            return is_over;
        });
    }
}

static btDbvtNode *make_branch() { return new (btAlignedAlloc(sizeof(btDbvtNode), 16)) btDbvtNode(); }

// Sorting needs an order among all of them.
static float get_order(const btDbvtNode &leaf, int axis) {
    float place = leaf.volume.Center()[axis];
    return std::isnan(place) ? 0 : place;
}

// Halves them along the longest side of their box, again and again. Adding one after the other, as Bullet
// does, is slower and gives a worse tree.
static btDbvtNode *join_leaves(std::span<btDbvtNode *> leaves, btDbvtNode *parent) {
    if (leaves.size() == 1) {
        leaves[0]->parent = parent;
        return leaves[0];
    }
    btDbvtNode *branch = make_branch();
    branch->parent = parent;
    branch->volume = leaves[0]->volume;
    for (const btDbvtNode *leaf : leaves) Merge(branch->volume, leaf->volume, branch->volume);
    int axis = branch->volume.Extents().maxAxis();
    auto middle = leaves.begin() + ptrdiff_t(leaves.size() / 2);
    std::nth_element(leaves.begin(), middle, leaves.end(), [=](const btDbvtNode *a, const btDbvtNode *b) {
        return get_order(*a, axis) < get_order(*b, axis);
    });
    branch->childs[0] = join_leaves({leaves.begin(), middle}, branch);
    branch->childs[1] = join_leaves({middle, leaves.end()}, branch);
    return branch;
}

template <class T, class BoxOf>
static void fill_tree(btDbvt *tree, btAlignedObjectArray<T> *items, float margin, BoxOf box_of) {
    tree->clear();
    std::vector<btDbvtNode *> leaves;
    for (int i = 0; i < items->size(); ++i) {
        T &item = (*items)[i];
        item.m_leaf = make_branch();
        item.m_leaf->data = &item;
        item.m_leaf->childs[1] = nullptr; // that makes it a leaf
        item.m_leaf->volume = box_of(item);
        item.m_leaf->volume.Expand({margin, margin, margin});
        leaves.push_back(item.m_leaf);
    }
    tree->m_leaves = int(leaves.size());
    if (!leaves.empty()) tree->m_root = join_leaves(leaves, nullptr);
}

// The trees that find nodes and faces, with their margin around each.
void SoftShapeFit(SoftShape *shape) {
    float margin = shape->getCollisionShape()->getMargin();
    fill_tree(&shape->m_ndbvt, &shape->m_nodes, margin,
              [](const btSoftBody::Node &node) { return btDbvtVolume::FromCR(node.m_x, 0); });
    fill_tree(&shape->m_fdbvt, &shape->m_faces, margin, [](const btSoftBody::Face &face) {
        btVector3 corners[] = {face.m_n[0]->m_x, face.m_n[1]->m_x, face.m_n[2]->m_x};
        return btDbvtVolume::FromPoints(corners, 3);
    });
    shape->updateBounds();
}

// An edge has one link, however many triangles share it.
static void append_triangles(SoftShape *shape, std::span<const uint32_t> corners,
                             std::span<const uint16_t> materials) {
    uint32_t count = uint32_t(shape->m_nodes.size());
    std::unordered_set<uint64_t> known;
    known.reserve(corners.size());
    shape->m_links.reserve(int(corners.size() / 2));
    shape->m_faces.reserve(int(corners.size() / 3));
    for (size_t i = corners.size() / 3; i-- > 0;) {
        const uint32_t *corner = &corners[i * 3];
        if (std::max({corner[0], corner[1], corner[2]}) >= count) continue;
        bool has_material = i < materials.size() && materials[i] + 1 < shape->m_materials.size();
        btSoftBody::Material *material = shape->m_materials[has_material ? materials[i] : 0];
        for (int side = 0; side < 3; ++side) {
            uint32_t a = corner[side], b = corner[(side + 1) % 3];
            if (a != b && known.insert(uint64_t(std::min(a, b)) << 32 | std::max(a, b)).second)
                shape->appendLink(int(a), int(b), material);
        }
        shape->appendFace(int(corner[0]), int(corner[1]), int(corner[2]), material); // unless it is a line
    }
}

// A mesh may have points that are nowhere.
static void place_nodes(SoftShape *shape, std::span<const vec3> points) {
    assert(points.size() == size_t(shape->m_nodes.size()));
    for (size_t i = 0; i < points.size(); ++i) {
        btSoftBody::Node &node = shape->m_nodes[int(i)];
        bool is_somewhere = std::isfinite(VecSquaredLength(points[i]));
        node.m_x = node.m_q = node.*kNodeStart = is_somewhere ? BulletVector(points[i]) : btVector3(0, 0, 0);
    }
}

static void make_materials(SoftShape *shape, size_t count) {
    for (int i = 0; i < shape->m_materials.size(); ++i) btAlignedFree(shape->m_materials[i]);
    shape->m_materials.clear();
    for (size_t i = 0; i < count; ++i) {
        btSoftBody::Material *material = shape->appendMaterial();
        material->m_kLST = material->m_kAST = material->m_kVST = 1;
    }
}

static void make_nodes(SoftShape *shape, size_t count) {
    btSoftBody::Node fresh;
    memset(static_cast<void *>(&fresh), 0, sizeof fresh);
    fresh.m_im = 1;
    fresh.m_material = shape->m_materials[0];
    shape->m_nodes.resize(int(count), fresh);
    for (int i = 0; i < shape->m_nodes.size(); ++i) {
        btSoftBody::Node &node = shape->m_nodes[i];
        btVector3 velocity = node.m_v, force = node.*kNodeForce;
        node = fresh;
        node.m_v = velocity;
        node.*kNodeForce = force;
    }
}

void SoftShapeBuild(SoftShape *shape, std::span<const vec3> points, std::span<const uint32_t> corners,
                    std::span<const uint16_t> materials, size_t material_count) {
    SoftShapesForget(shape);
    shape->releaseClusters();
    shape->m_links.resizeNoInitialize(0);
    shape->m_faces.resizeNoInitialize(0);
    make_materials(shape, material_count);
    make_nodes(shape, points.size());
    place_nodes(shape, points);
    append_triangles(shape, corners, materials);
    SoftShapePlace(shape, points);
}

// How far a turn agrees with a stretch, and about which axis it has to go on to agree more.
struct Fit {
    btVector3 axis = {0, 0, 0};
    float sum = 0;
};

static Fit get_fit(const btMatrix3x3 &turn, const btMatrix3x3 &stretch) {
    Fit fit;
    for (int i = 0; i < 3; ++i) {
        fit.axis += btCross(turn.getColumn(i), stretch.getColumn(i));
        fit.sum += btDot(turn.getColumn(i), stretch.getColumn(i));
    }
    return fit;
}

// The turn in a stretch, beginning with one that is near (Mueller and others, 2016: "A robust method to
// extract the rotational part of deformations"). Flat pieces have one too; Bullet's way gives huge numbers
// for them.
static btMatrix3x3 find_turn(const btMatrix3x3 &stretch, const btMatrix3x3 &near) {
    btQuaternion turn;
    near.getRotation(turn);
    for (int i = 0; i < 32; ++i) {
        Fit fit = get_fit(btMatrix3x3(turn), stretch);
        float length = fit.axis.length(), angle = std::min(length / std::fabs(fit.sum), 1.0f);
        if (!(length > 0 && angle > 1e-6f)) break;
        turn = (btQuaternion(fit.axis / length, angle) * turn).normalized();
    }
    return btMatrix3x3(turn);
}

static void add_stretch(btMatrix3x3 *stretch, const btVector3 &place, const btVector3 &rest) {
    for (int row = 0; row < 3; ++row) (*stretch)[row] += place[row] * rest;
}

static btMatrix3x3 get_stretch(const btSoftBody::Cluster &cluster) {
    btMatrix3x3 stretch(0, 0, 0, 0, 0, 0, 0, 0, 0);
    for (int i = 0; i < cluster.m_nodes.size(); ++i)
        add_stretch(&stretch, cluster.m_nodes[i]->m_x - cluster.m_com, cluster.m_framerefs[i]);
    return stretch;
}

// It may have been placed the other way round, or in another size.
static void settle_cluster(btSoftBody::Cluster *cluster) {
    cluster->m_com = btSoftBody::clusterCom(cluster);
    btMatrix3x3 stretch = get_stretch(*cluster), best = cluster->m_framexform.getBasis(), former = best;
    for (btVector3 half :
         {btVector3(1, 1, 1), btVector3(1, -1, -1), btVector3(-1, 1, -1), btVector3(-1, -1, 1)}) {
        btMatrix3x3 turn = find_turn(stretch, former.scaled(half));
        if (get_fit(turn, stretch).sum > get_fit(best, stretch).sum) best = turn;
    }
    cluster->m_framexform.setBasis(best);
    for (int i = 0; i < cluster->m_nodes.size(); ++i)
        cluster->m_framerefs[i] = (cluster->m_nodes[i]->m_x - cluster->m_com) * best;
}

static void measure_motion(btSoftBody::Cluster *cluster) {
    btVector3 linear(0, 0, 0), angular(0, 0, 0);
    for (int i = 0; i < cluster->m_nodes.size(); ++i) {
        const btSoftBody::Node &node = *cluster->m_nodes[i];
        btVector3 momentum = node.m_v * cluster->m_masses[i];
        linear += momentum;
        angular += btCross(node.m_x - cluster->m_com, momentum);
    }
    cluster->m_lv = linear * cluster->m_imass * (1 - cluster->m_ldamping);
    cluster->m_av = cluster->m_invwi * angular * (1 - cluster->m_adamping);
    cluster->m_nvimpulses = cluster->m_ndimpulses = 0;
    for (int i : {0, 1}) cluster->m_vimpulses[i] = cluster->m_dimpulses[i] = {0, 0, 0};
}

static void update_leaf(SoftShape *shape, btSoftBody::Cluster *cluster) {
    btVector3 min(INFINITY, INFINITY, INFINITY), max = -min;
    for (int i = 0; i < cluster->m_nodes.size(); ++i) {
        min.setMin(cluster->m_nodes[i]->m_x);
        max.setMax(cluster->m_nodes[i]->m_x);
    }
    btDbvtVolume box = btDbvtVolume::FromMM(min, max);
    if (cluster->m_leaf) {
        shape->m_cdbvt.update(cluster->m_leaf, box, cluster->m_lv * shape->m_sst.sdt * 3,
                              shape->m_sst.radmrg);
    } else {
        cluster->m_leaf = shape->m_cdbvt.insert(box, cluster);
    }
}

// Where the clusters are by now, and how they move.
static void update_clusters(SoftShape *shape) {
    for (int i = 0; i < shape->m_clusters.size(); ++i) {
        btSoftBody::Cluster *cluster = shape->m_clusters[i];
        cluster->m_com = btSoftBody::clusterCom(cluster);
        btMatrix3x3 turn = find_turn(get_stretch(*cluster), cluster->m_framexform.getBasis());
        cluster->m_framexform = btTransform(turn, cluster->m_com);
        cluster->m_invwi = turn * cluster->m_locii * turn.transpose();
        measure_motion(cluster);
        for (int k = 0; cluster->m_matching > 0 && k < cluster->m_nodes.size(); ++k) {
            btVector3 *place = &cluster->m_nodes[k]->m_x;
            *place = place->lerp(cluster->m_framexform * cluster->m_framerefs[k], cluster->m_matching);
        }
        if (cluster->m_collide) update_leaf(shape, cluster);
    }
}

// Back to the shape that it should have.
static void follow_pose(SoftShape *shape) {
    btSoftBody::Pose *pose = &shape->m_pose;
    if (!pose->m_bframe || shape->m_cfg.kMT <= 0) return;
    pose->m_com = shape->evaluateCom();
    btMatrix3x3 stretch(0, 0, 0, 0, 0, 0, 0, 0, 0);
    for (int i = 0; i < shape->m_nodes.size(); ++i)
        add_stretch(&stretch, (shape->m_nodes[i].m_x - pose->m_com) * pose->m_wgh[i], pose->m_pos[i]);
    pose->m_rot = find_turn(stretch, pose->m_rot);
    for (int i = 0; i < shape->m_nodes.size(); ++i) {
        btSoftBody::Node *node = &shape->m_nodes[i];
        if (node->m_im > 0)
            node->m_x = node->m_x.lerp(pose->m_rot * pose->m_pos[i] + pose->m_com, shape->m_cfg.kMT);
    }
}

void SoftShapePredict(SoftShape *shape, float dt) {
    btAlignedObjectArray<btSoftBody::Cluster *> clusters = shape->m_clusters;
    shape->m_clusters.resizeNoInitialize(0);
    {
        Holding frame(&shape->m_pose.m_bframe, false);
        shape->predictMotion(dt);
    }
    shape->m_clusters = clusters;
    update_clusters(shape);
    follow_pose(shape);
}

void SoftShapePlace(SoftShape *shape, std::span<const vec3> points) {
    place_nodes(shape, points);
    shape->resetLinkRestLengths();
    shape->updateArea();
    shape->updateNormals();
    for (int i = 0; i < shape->m_clusters.size(); ++i) settle_cluster(shape->m_clusters[i]);
    update_clusters(shape);
    SoftShapeFit(shape);
}

// The tree's box has room for where nodes may get.
btDbvtVolume SoftShapeGetBox(const SoftShape &shape, float later) {
    if (!shape.m_nodes.size()) return btDbvtVolume::FromCR({0, 0, 0}, 0);
    btVector3 min(INFINITY, INFINITY, INFINITY), max = -min;
    for (int i = 0; i < shape.m_nodes.size(); ++i) {
        btVector3 place = shape.m_nodes[i].m_x + shape.m_nodes[i].m_v * later;
        min.setMin(place);
        max.setMax(place);
    }
    return btDbvtVolume::FromMM(min, max);
}

vec3 SoftShapeGetCenter(const SoftShape &shape) { return BulletToVec3(SoftShapeGetBox(shape, 0).Center()); }

void SoftShapeSetMargin(SoftShape *shape, float margin) {
    shape->getCollisionShape()->setMargin(margin);
    SoftShapeFit(shape);
}

// By area every node weighs what the faces around it measure, and one without faces what others do on
// average.
static void weigh_by_area(SoftShape *shape) {
    btAlignedObjectArray<btSoftBody::Node> &nodes = shape->m_nodes;
    std::vector<float> areas(size_t(nodes.size()));
    for (int i = 0; i < shape->m_faces.size(); ++i) {
        btSoftBody::Node *const *corner = shape->m_faces[i].m_n;
        float area = btCross(corner[1]->m_x - corner[0]->m_x, corner[2]->m_x - corner[0]->m_x).length();
        for (int k = 0; k < 3; ++k) areas[size_t(corner[k] - &nodes[0])] += area;
    }
    float sum = 0, count = 0;
    for (float area : areas) sum += area, count += area > 0;
    for (size_t i = 0; i < areas.size(); ++i)
        nodes[int(i)].m_im = areas[i] > 0 ? 1 / areas[i] : count ? count / sum : 1;
}

void SoftShapeSetMass(SoftShape *shape, float mass, bool by_area) {
    if (mass > 0 && by_area) weigh_by_area(shape);
    float ratio = mass > 0 ? shape->getTotalMass() / mass : 0;
    for (int i = 0; i < shape->m_nodes.size(); ++i) shape->m_nodes[i].m_im *= ratio;
    shape->m_bUpdateRtCst = true;
}

void SoftShapeSetPose(SoftShape *shape, bool volume, bool frame) {
    std::vector<float> lengths;
    for (int i = 0; i < shape->m_links.size(); ++i) lengths.push_back(shape->m_links[i].m_rl);
    shape->setPose(volume, frame && shape->getTotalMass() > 0); // weighed by mass; it also measures the links
    for (int i = 0; i < shape->m_links.size(); ++i) shape->m_links[i].m_rl = lengths[size_t(i)];
    shape->m_bUpdateRtCst = true;
}

// Which nodes each one is linked to: those of node i lie from starts[i] to before starts[i + 1].
struct Neighbours {
    std::vector<int> starts, nodes;
};

static Neighbours find_neighbours(const SoftShape &shape) {
    auto each_end = [&](auto visit) {
        for (int i = 0; i < shape.m_links.size(); ++i) {
            int a = int(shape.m_links[i].m_n[0] - &shape.m_nodes[0]);
            int b = int(shape.m_links[i].m_n[1] - &shape.m_nodes[0]);
            visit(a, b);
            visit(b, a);
        }
    };
    Neighbours found;
    found.starts.resize(size_t(shape.m_nodes.size()) + 2);
    each_end([&](int a, int) { ++found.starts[size_t(a) + 2]; });
    std::partial_sum(found.starts.begin(), found.starts.end(), found.starts.begin());
    found.nodes.resize(size_t(found.starts.back()));
    each_end([&](int a, int b) { found.nodes[size_t(found.starts[size_t(a) + 1]++)] = b; });
    return found;
}

void SoftShapeBend(SoftShape *shape, int distance) {
    btSoftBody::Material *bending = shape->m_materials[shape->m_materials.size() - 1];
    bullet_remove_if(&shape->m_links,
                     [&](const btSoftBody::Link &link) { return link.m_material == bending; });
    if (!distance) return;

    Neighbours neighbours = find_neighbours(*shape);
    std::vector<int> seen(size_t(shape->m_nodes.size()), -1); // from which node last
    std::vector<int> ring, next;
    std::vector<std::pair<int, int>> ends; // of the links to come
    for (int start = 0; start < shape->m_nodes.size(); ++start) {
        seen[size_t(start)] = start;
        ring = {start};
        for (int i = 0; i < distance; ++i) {
            next.clear();
            for (int node : ring) {
                for (int k = neighbours.starts[size_t(node)]; k < neighbours.starts[size_t(node) + 1]; ++k) {
                    int other = neighbours.nodes[size_t(k)];
                    if (std::exchange(seen[size_t(other)], start) != start) next.push_back(other);
                }
            }
            ring.swap(next);
        }
        for (int end : ring) {
            if (end > start) ends.emplace_back(start, end);
        }
    }
    int first = shape->m_links.size();
    shape->m_links.reserve(first + int(ends.size()));
    for (auto [start, end] : ends) shape->appendLink(start, end, bending);
    for (int i = first; i < shape->m_links.size(); ++i) shape->m_links[i].m_bbending = 1;
}

void SoftShapeShuffle(SoftShape *shape) {
    shape->randomizeConstraints();
    for (int i = 0; i < shape->m_faces.size(); ++i) shape->m_faces[i].m_leaf->data = &shape->m_faces[i];
}

// A cluster weighs and turns as its nodes do, of which some may be held by now. Bullet asks only once.
static void weigh_cluster(btSoftBody::Cluster *cluster) {
    cluster->m_containsAnchor = false;
    float sum = 0;
    btMatrix3x3 inertia(0, 0, 0, 0, 0, 0, 0, 0, 0);
    for (int i = 0; i < cluster->m_nodes.size(); ++i) {
        float inverse_mass = cluster->m_nodes[i]->m_im,
              mass = inverse_mass > 0 ? 1 / inverse_mass : BT_LARGE_FLOAT;
        cluster->m_containsAnchor |= inverse_mass <= 0;
        cluster->m_masses[i] = mass;
        sum += mass;
        btVector3 arm = cluster->m_framerefs[i];
        for (int row = 0; row < 3; ++row) {
            inertia[row] -= arm * (arm[row] * mass);
            inertia[row][row] += arm.length2() * mass;
        }
    }
    cluster->m_imass = 1 / sum;
    bool turns = !cluster->m_containsAnchor && inertia.determinant() > FLT_MIN;
    cluster->m_locii = turns ? inertia.inverse() : btMatrix3x3(0, 0, 0, 0, 0, 0, 0, 0, 0);
}

// The cluster of each node: the centres start together and draw apart with every pass.
static std::vector<size_t> share_nodes(const SoftShape &shape, size_t count, uint32_t passes) {
    const btAlignedObjectArray<btSoftBody::Node> &nodes = shape.m_nodes;
    std::vector<size_t> owners;
    btVector3 middle(0, 0, 0);
    for (int i = 0; i < nodes.size(); ++i) {
        owners.push_back(size_t(i) * 29873 % count);
        middle += nodes[i].m_x / float(nodes.size());
    }
    std::vector<btVector3> centers(count, middle);
    bool has_changed = true;
    for (uint32_t pass = 0; has_changed && (!pass || pass < std::min(passes, 8192u)); ++pass) {
        std::vector<btVector3> sums(count, btVector3(0, 0, 0));
        std::vector<float> sizes(count);
        for (size_t i = 0; i < owners.size(); ++i) sums[owners[i]] += nodes[int(i)].m_x, ++sizes[owners[i]];
        has_changed = false;
        for (size_t k = 0; k < count; ++k) {
            if (!sizes[k]) continue;
            btVector3 way = (sums[k] / sizes[k] - centers[k]) * (2 - std::min(1.0f, float(pass) / 16));
            centers[k] += way;
            has_changed |= way.length2() > SIMD_EPSILON;
        }
        for (size_t i = 0; i < owners.size(); ++i) {
            float nearest = INFINITY;
            for (size_t k = 0; k < count; ++k) {
                btVector3 way = (nodes[int(i)].m_x - centers[k]).absolute();
                float distance = way.x() + way.y() + way.z();
                if (distance < nearest) nearest = distance, owners[i] = k;
            }
        }
    }
    return owners;
}

using NodeGroups = std::vector<std::vector<int>>;

// Faces between clusters belong to both.
static NodeGroups group_nodes(const SoftShape &shape, size_t count, uint32_t passes) {
    NodeGroups groups(count ? count : size_t(shape.m_faces.size()));
    std::vector<size_t> owners;
    if (count) owners = share_nodes(shape, count, passes);
    for (size_t i = 0; i < owners.size(); ++i) groups[owners[i]].push_back(int(i));
    for (int i = 0; i < shape.m_faces.size(); ++i) {
        for (const btSoftBody::Node *corner : shape.m_faces[i].m_n) {
            int node = int(corner - &shape.m_nodes[0]);
            if (!count) groups[size_t(i)].push_back(node);
            for (int k = 0; count && k < 3; ++k)
                groups[owners[size_t(shape.m_faces[i].m_n[k] - &shape.m_nodes[0])]].push_back(node);
        }
    }
    for (std::vector<int> &group : groups) {
        std::ranges::sort(group);
        group.erase(std::unique(group.begin(), group.end()), group.end());
    }
    std::erase_if(groups, [](const std::vector<int> &group) { return group.empty(); });
    return groups;
}

static void add_cluster(SoftShape *shape, const std::vector<int> &group, bool collides) {
    auto *cluster = new (btAlignedAlloc(sizeof(btSoftBody::Cluster), 16)) btSoftBody::Cluster();
    cluster->m_collide = collides;
    cluster->m_clusterIndex = shape->m_clusters.size();
    cluster->m_nodes.reserve(int(group.size()));
    for (int node : group) cluster->m_nodes.push_back(&shape->m_nodes[node]);
    shape->m_clusters.push_back(cluster);
}

// Those that share a node don't collide with each other.
static void connect_clusters(SoftShape *shape) {
    int count = shape->m_clusters.size();
    shape->m_clusterConnectivity.resizeNoInitialize(0);
    shape->m_clusterConnectivity.resize(count * count, false);
    std::vector<std::vector<int>> users(size_t(shape->m_nodes.size()));
    for (int i = 0; i < count; ++i) {
        const btSoftBody::Cluster &cluster = *shape->m_clusters[i];
        for (int k = 0; cluster.m_collide && k < cluster.m_nodes.size(); ++k)
            users[size_t(cluster.m_nodes[k] - &shape->m_nodes[0])].push_back(i);
    }
    for (const std::vector<int> &sharing : users) {
        for (int a : sharing) {
            for (int b : sharing) shape->m_clusterConnectivity[a + b * count] = true;
        }
    }
}

void SoftShapeMakeClusters(SoftShape *shape, uint32_t wanted, uint32_t passes) {
    static constexpr size_t kMost = 4096; // every two of them are compared
    SoftShapeFreeClusters(shape);
    size_t nodes = size_t(shape->m_nodes.size());
    size_t count =
        !wanted && size_t(shape->m_faces.size()) > kMost ? kMost : std::min({size_t(wanted), nodes, kMost});
    NodeGroups groups = group_nodes(*shape, count, passes);
    if (count && groups.size() > 1) { // the first is the whole
        std::vector<int> all(nodes);
        std::iota(all.begin(), all.end(), 0);
        add_cluster(shape, all, false);
    }
    for (const std::vector<int> &group : groups) add_cluster(shape, group, true);
    shape->initializeClusters();
    for (int i = 0; i < shape->m_clusters.size(); ++i) weigh_cluster(shape->m_clusters[i]);
    update_clusters(shape);
    connect_clusters(shape);
}

void SoftShapeFreeClusters(SoftShape *shape) {
    SoftShapesForget(shape);
    shape->releaseClusters();
}

void SoftShapeRefresh(SoftShape *shape) {
    if (!shape->m_bUpdateRtCst) return;
    shape->m_bUpdateRtCst = false; // or Bullet does it
    for (int i = 0; i < shape->m_clusters.size(); ++i) weigh_cluster(shape->m_clusters[i]);
    for (int i = 0; i < shape->m_links.size(); ++i) {
        btSoftBody::Link &link = shape->m_links[i];
        float inverse_mass = link.m_n[0]->m_im + link.m_n[1]->m_im;
        // Bullet divides by it. Between held nodes a link does nothing.
        link.m_c0 =
            inverse_mass > 0 ? inverse_mass / std::max(link.m_material->m_kLST, 1e-6f) : BT_LARGE_FLOAT;
        link.m_c1 = link.m_rl * link.m_rl;
    }
}
