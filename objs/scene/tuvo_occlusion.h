// Leaves out of a layer's list what its occluders hide: OpenGL tells whether anything of an object's box
// would be seen in front of them. Its answers come while later frames are drawn, so an object appears and
// disappears a little late. Occluders themselves are never seen.
#pragma once

#include "objs/camera/tuvo_renderlayer.h"

#include <span>

// Scripts hear of the occluders.
void OcclusionHide(RenderLayer *layer, const Camera &camera, std::span<Object *const> occluders);
