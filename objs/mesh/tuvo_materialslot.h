// Which material draws each primitive of a mesh: one slot for a level of detail and a render layer.
#pragma once

#include "objs/material/tuvo_material.h"

#include <vector>

struct MaterialSlot {
    uint16_t lod = 0;
    uint32_t key = 0; // the render layer's cap
    std::vector<AssetUse<Material>> materials;
};
