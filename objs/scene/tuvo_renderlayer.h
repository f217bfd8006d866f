// One drawing pass of a scene: the objects that share a bit with its cap, seen through its camera.
#pragma once

#include "objs/camera/tuvo_camera.h"
#include "objs/material/tuvo_material.h"
#include "objs/mesh/tuvo_geometry.h"

enum SortingMethod : int32_t {
    kRenderList,
    kBackToFront,
    kFrontToBack,
    kGeometricData,
    kVolume,
    kPriority,
    kBlit
};

struct RenderItem {
    int32_t lod = -1; // -1 isn't drawn
    Object *object = nullptr;
    Geometry *geometry = nullptr; // null for kinds that are drawn without one
    uint32_t triangle_count = 0;
};

struct RenderLayer : Named {
    Scene *scene = nullptr; // owner
    uint32_t cap = 0;
    uint32_t occlusion_mask = 0;
    RefOf<Camera> camera;
    AssetUse<Material> material; // of a full-screen or compute pass
    int32_t sorting_method = kRenderList;
    std::vector<RenderItem> renderlist; // of the latest frame
};
