#include "objs/physics/tuvo_softcluster.h"

#include "objs/base/tuvo_scope.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <numeric>
#include <vector>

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
// extract the rotational part of deformations"). Flat pieces have one, too.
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

// Held ones stay where they are.
static void pull(btSoftBody::Node *node, const btVector3 &place, float share) {
    if (node->m_im > 0) node->m_x = node->m_x.lerp(place, share);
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
        for (int k = 0; cluster->m_matching > 0 && k < cluster->m_nodes.size(); ++k)
            pull(cluster->m_nodes[k], cluster->m_framexform * cluster->m_framerefs[k], cluster->m_matching);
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
    for (int i = 0; i < shape->m_nodes.size(); ++i)
        pull(&shape->m_nodes[i], pose->m_rot * pose->m_pos[i] + pose->m_com, shape->m_cfg.kMT);
}

void SoftShapePredict(SoftShape *shape, float dt) {
    int clusters = shape->m_clusters.size();
    shape->m_clusters.resizeNoInitialize(0); // they stay behind the end
    {
        Holding frame(&shape->m_pose.m_bframe, false);
        shape->predictMotion(dt);
    }
    shape->m_clusters.resizeNoInitialize(clusters);
    update_clusters(shape);
    follow_pose(shape);
}

void SoftShapeSettleClusters(SoftShape *shape) {
    for (int i = 0; i < shape->m_clusters.size(); ++i) settle_cluster(shape->m_clusters[i]);
    update_clusters(shape);
}

// A cluster weighs and turns as its nodes do, about their common centre. Some may be held by now, and Bullet
// asks only once.
static void weigh_cluster(btSoftBody::Cluster *cluster) {
    cluster->m_containsAnchor = false;
    float sum = 0;
    btVector3 center(0, 0, 0);
    for (int i = 0; i < cluster->m_nodes.size(); ++i) {
        float inverse_mass = cluster->m_nodes[i]->m_im,
              mass = inverse_mass > 0 ? 1 / inverse_mass : BT_LARGE_FLOAT;
        cluster->m_containsAnchor |= inverse_mass <= 0;
        cluster->m_masses[i] = mass;
        center += cluster->m_framerefs[i] * mass;
        sum += mass;
    }
    center /= sum;
    btMatrix3x3 inertia(0, 0, 0, 0, 0, 0, 0, 0, 0);
    for (int i = 0; i < cluster->m_nodes.size(); ++i) {
        btVector3 arm = cluster->m_framerefs[i] -= center;
        for (int row = 0; row < 3; ++row) {
            inertia[row] -= arm * (arm[row] * cluster->m_masses[i]);
            inertia[row][row] += arm.length2() * cluster->m_masses[i];
        }
    }
    cluster->m_imass = 1 / sum;
    bool turns = !cluster->m_containsAnchor && inertia.determinant() > FLT_MIN;
    cluster->m_locii = turns ? inertia.inverse() : btMatrix3x3(0, 0, 0, 0, 0, 0, 0, 0, 0);
}

void SoftShapeWeighClusters(SoftShape *shape) {
    for (int i = 0; i < shape->m_clusters.size(); ++i) weigh_cluster(shape->m_clusters[i]);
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
    SoftShapeWeighClusters(shape);
    update_clusters(shape);
    connect_clusters(shape);
}

void SoftShapeFreeClusters(SoftShape *shape) {
    SoftShapesForget(shape);
    shape->releaseClusters();
}
