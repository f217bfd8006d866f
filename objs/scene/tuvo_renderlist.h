// Which objects a render layer draws, at which level of detail and in which order.
#pragma once

#include "objs/camera/tuvo_renderlayer.h"

void RenderListBuild(RenderLayer *layer, const Camera &camera);
