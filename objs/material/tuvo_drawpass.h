// The passes in which a material draws, and the events around each.
#pragma once

#include "objs/lvm/tuvo_raise.h"
#include "objs/material/tuvo_material.h"

inline bool MaterialIsUsable(const Material *material) {
    return material && material->shader && material->shader->program;
}

void material_raise(Material *material, int event, Object *object, int pass);

// A script may ask for another pass while the material draws. It may also remove what is drawn: draw() looks
// everything up.
template <class Draw> void MaterialDrawPasses(Material *material, Object *object, Draw draw) {
    static constexpr int kMostPasses = 255;
    for (int pass = 0; pass < kMostPasses; ++pass) {
        material->redraw = false;
        material_raise(material, kOnDraw, object, pass);
        if (MaterialIsUsable(material)) draw();
        material_raise(material, kOnDisplay, object, pass);
        if (!material->redraw) return;
    }
}
