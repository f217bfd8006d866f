#include "objs/physics/tuvo_softshape.h"

#include "objs/physics/tuvo_softcluster.h"

#include <algorithm>
#include <cassert>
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

void SoftShapePlace(SoftShape *shape, std::span<const vec3> points) {
    place_nodes(shape, points);
    shape->resetLinkRestLengths();
    shape->updateArea();
    shape->updateNormals();
    SoftShapeSettleClusters(shape);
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

void SoftShapeRefresh(SoftShape *shape) {
    if (!shape->m_bUpdateRtCst) return;
    shape->m_bUpdateRtCst = false; // or Bullet does it
    SoftShapeWeighClusters(shape);
    for (int i = 0; i < shape->m_links.size(); ++i) {
        btSoftBody::Link &link = shape->m_links[i];
        float inverse_mass = link.m_n[0]->m_im + link.m_n[1]->m_im;
        // Bullet divides by it. Between held nodes a link does nothing.
        link.m_c0 =
            inverse_mass > 0 ? inverse_mass / std::max(link.m_material->m_kLST, 1e-6f) : BT_LARGE_FLOAT;
        link.m_c1 = link.m_rl * link.m_rl;
    }
}
