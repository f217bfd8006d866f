// The tree is Bullet's. It puts a new box beside the one that is nearest, so it keeps its shape by two rules:
// boxes come in no order of their own, and no two of them are quite the same.
#include "objs/object/tuvo_scenetree.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/math/tuvo_hit.h"

#include <BulletCollision/BroadphaseCollision/btDbvt.h>

#include <algorithm>
#include <random>

static constexpr size_t kLongWay = 64; // in branches, from the root

struct SceneTree {
    btDbvt boxes;
    std::vector<Object *> changes; // that it has to look at
    std::minstd_rand random;
    size_t detours = 0; // branches passed on ways that were too long
};

struct Box {
    vec3 min, max;
};

// Farther out numbers are too coarse for Bullet. What has no place is everywhere.
static constexpr float kEdge = 1e12f;

static Box limit(const Box &box) {
    auto low = [](float f) { return f > -kEdge ? std::min(f, kEdge) : -kEdge; };
    auto high = [](float f) { return f < kEdge ? std::max(f, -kEdge) : kEdge; };
    return {VecMap(low, box.min), VecMap(high, box.max)};
}

static Box get_box(const Object &object) {
    const Bounds &bounds = object.bounds;
    vec3 origin = mat4_get_loc(object.model_matrix), reach = {bounds.radius, bounds.radius, bounds.radius};
    if (!VecIsZero((origin + bounds.center + reach) * 0)) return limit({{NAN, NAN, NAN}, {NAN, NAN, NAN}});
    return limit({VecMin(origin, bounds.center - reach), VecMax(origin, bounds.center + reach)});
}

// So that small moves change nothing.
static float get_margin(const Box &box) {
    return VecHigh(box.max - box.min) * 0.1f + VecHigh(VecMax(box.max, -box.min)) * 1e-5f + 1e-6f;
}

static btVector3 to_bullet(vec3 v) { return {v.x, v.y, v.z}; }
static vec3 to_vec3(const btVector3 &v) { return {v.x(), v.y(), v.z()}; }

static btDbvtVolume get_volume(const Box &box) {
    return btDbvtVolume::FromMM(to_bullet(box.min), to_bullet(box.max));
}

static bool still_fits(const btDbvtVolume &volume, const Box &box) {
    vec3 room = vec3{3, 3, 3} * get_margin(box);
    return volume.Contain(get_volume(box)) && get_volume({box.min - room, box.max + room}).Contain(volume);
}

static btDbvtVolume add_margin(SceneTree *tree, const Box &box) {
    std::uniform_real_distribution<float> share(0.5f, 1.5f);
    vec3 low = {share(tree->random), share(tree->random), share(tree->random)}, high = vec3{2, 2, 2} - low;
    float margin = get_margin(box);
    return get_volume({box.min - low * margin, box.max + high * margin});
}

static size_t count_branches(const btDbvtNode *leaf) {
    size_t count = 0;
    for (const btDbvtNode *node = leaf->parent; node; node = node->parent) ++count;
    return count;
}

static void look_at(SceneTree *tree, Object *object) {
    btDbvtNode **leaf = &object->tree_place.leaf;
    object->tree_place.change = 0;
    Box box = get_box(*object);
    if (*leaf && still_fits((*leaf)->volume, box)) return;
    btDbvtVolume volume = add_margin(tree, box);
    if (*leaf) {
        tree->boxes.update(*leaf, volume);
    } else {
        *leaf = tree->boxes.insert(volume, object);
    }
    size_t way = count_branches(*leaf);
    if (way > kLongWay) tree->detours += way;
}

static void add_change(SceneTree *tree, Object *object) {
    tree->changes.push_back(object);
    object->tree_place.change = uint32_t(tree->changes.size());
}

static void begin_anew(SceneTree *tree, const Scene &scene) {
    tree->boxes.clear();
    tree->changes.clear();
    tree->detours = 0;
    for (Object *object : scene.objects) {
        object->tree_place.leaf = nullptr;
        add_change(tree, object);
    }
}

static SceneTree *prepare(Scene *scene) {
    if (!scene->tree) {
        scene->tree = new SceneTree;
        begin_anew(scene->tree, *scene);
        scene->has_new_order = true;
    }
    SceneTree *tree = scene->tree;
    // Detours have cost as much by now as a new tree does.
    if (tree->detours / kLongWay > scene->objects.count) begin_anew(tree, *scene);
    if (!tree->changes.empty()) {
        ProfilerZone zone("scene_tree_prepare");
        std::ranges::shuffle(tree->changes, tree->random);
        for (Object *object : tree->changes) look_at(tree, object);
        tree->changes.clear();
    }
    if (std::exchange(scene->has_new_order, false)) {
        uint32_t order = 0;
        for (Object *object : scene->objects) object->tree_place.order = order++;
    }
    return tree;
}

template <class Reaches> static std::vector<Object *> find(Scene *scene, Reaches reaches) {
    const SceneTree *tree = prepare(scene);
    // From here on a look at all objects costs less than putting them in order.
    size_t most = 64 + scene->objects.count / 16;
    std::vector<Object *> found;
    std::vector<const btDbvtNode *> rest;
    if (tree->boxes.m_root) rest.push_back(tree->boxes.m_root);
    while (!rest.empty()) {
        const btDbvtNode *node = rest.back();
        rest.pop_back();
        if (!reaches(node->volume)) continue;
        if (node->isinternal()) {
            rest.push_back(node->childs[0]);
            rest.push_back(node->childs[1]);
        } else if (found.size() < most) {
            found.push_back(static_cast<Object *>(node->data));
        } else {
            return {scene->objects.begin(), scene->objects.end()};
        }
    }
    std::ranges::sort(found, {}, [](const Object *object) { return object->tree_place.order; });
    return found;
}

std::vector<Object *> SceneFindInBox(Scene *scene, vec3 min, vec3 max) {
    // What the asker computes may differ in the last digit.
    float margin = VecHigh(VecMax(max, -min)) * 1e-6f;
    vec3 room = {margin, margin, margin};
    btDbvtVolume box = get_volume(limit({min - room, max + room}));
    return find(scene, [&](const btDbvtVolume &volume) { return Intersect(volume, box); });
}

std::vector<Object *> SceneFindOnWay(Scene *scene, vec3 start, vec3 end) {
    vec3 inverse = vec3{1, 1, 1} / (end - start);
    return find(scene, [&](const btDbvtVolume &volume) {
        return math_clip_segment(start, inverse, to_vec3(volume.Mins()), to_vec3(volume.Maxs())).has_value();
    });
}

void scene_tree_look_again(Object *object) { add_change(object->scene->tree, object); }

void scene_tree_add(Object *object) {
    Scene *scene = object->scene;
    if (!scene->tree) return;
    object->tree_place.order =
        scene->objects.count > 1 ? scene->objects[scene->objects.count - 2]->tree_place.order + 1 : 0;
    add_change(scene->tree, object);
}

void scene_tree_remove(Object *object) {
    SceneTree *tree = object->scene->tree;
    if (!tree) return;
    TreePlace place = object->tree_place;
    if (place.change) {
        tree->changes.back()->tree_place.change = place.change;
        tree->changes[place.change - 1] = tree->changes.back();
        tree->changes.pop_back();
    }
    if (place.leaf) tree->boxes.remove(place.leaf);
    object->tree_place = {};
}

void scene_tree_free(Scene *scene) { delete std::exchange(scene->tree, nullptr); }
