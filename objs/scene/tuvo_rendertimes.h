// How long render layers take, for the profiler: each as a whole in its modes 2, 3 and 8, each object's
// events and draw in mode 7.
#pragma once

#include "objs/camera/tuvo_renderlayer.h"
#include "objs/camera/tuvo_view.h"

void RenderTimesDrawLayer(RenderLayer *layer);

inline bool RenderTimesAreForItems() { return pro && pro->mode == 7 && !app_view.is_capture; }
void RenderTimesRaise(const RenderLayer &layer, const RenderItem &item, int event); // on the item's object

void render_times_begin(RenderLayer *layer);
float render_times_end(const RenderLayer &layer); // OpenGL's milliseconds since the begin
void render_times_add(const RenderLayer &layer, const RenderItem &item, float gpu_milliseconds);

template <class Draw> void RenderTimesDraw(RenderLayer *layer, const RenderItem &item, Draw draw) {
    if (!RenderTimesAreForItems()) return draw();
    render_times_begin(layer);
    draw();
    render_times_add(*layer, item, render_times_end(*layer));
}
