#include "objs/scene/tuvo_rendertimes.h"

#include "objs/mesh/tuvo_geometry.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_scene.h"

#include <algorithm>

void render_times_begin(RenderLayer *layer) {
    if (!layer->times.query) ProfilerCall("GfxGenQuery", glGenQueries, 1, &layer->times.query);
    ProfilerCall("GfxBeginQuery", glBeginQuery, GL_TIME_ELAPSED, layer->times.query);
}

float render_times_end(const RenderLayer &layer) {
    ProfilerCall("GfxEndQuery", glEndQuery, GL_TIME_ELAPSED);
    uint32_t nanoseconds = 0; // asking for them waits until OpenGL has drawn
    ProfilerCall("GfxGetQueryObject", glGetQueryObjectuiv, layer.times.query, GL_QUERY_RESULT, &nanoseconds);
    return float(nanoseconds) * 1e-6f;
}

static bool are_for_layers() { return pro && (pro->mode == 2 || pro->mode == 3 || pro->mode == 8); }

// Every second the means are taken and the sums start anew.
static void add_up(RenderTimes *times, uint32_t start, float cpu, float gpu) {
    if (!times->frames) times->start = start;
    times->cpu_sum += cpu;
    times->gpu_sum += gpu;
    ++times->frames;
    if (start - times->start < 1000) return;
    times->gpu = times->gpu_sum / float(times->frames);
    times->cpu = std::max(times->cpu_sum / float(times->frames) - times->gpu, 0.0f);
    times->cpu_sum = times->gpu_sum = 0;
    times->frames = 0;
}

void RenderTimesDrawLayer(RenderLayer *layer) {
    if (!are_for_layers()) {
        layer->times.frames = 0;
        return RenderLayerDraw(layer);
    }
    uint32_t start = utils_milliseconds();
    render_times_begin(layer);
    RenderLayerDraw(layer);
    float cpu = float(utils_milliseconds() - start);
    add_up(&layer->times, start, cpu, render_times_end(*layer));
}

static const char *scene_name(const RenderLayer &layer) {
    return layer.scene->asset ? layer.scene->asset->name : "";
}

static int32_t count_triangles(const RenderItem &item) {
    uint32_t count = 0;
    for (size_t part = 0; part < ObjectCountParts(*item.object, item.lod); ++part) {
        ShownPart shown = ObjectGetPart(*item.object, item.lod, part);
        if (shown.geometry) count += GeometryCountTriangles(*shown.lod);
    }
    return int32_t(count);
}

void RenderTimesRaise(const RenderLayer &layer, const RenderItem &item, int event) {
    if (!RenderTimesAreForItems()) return ObjectRaise(item.object, event);
    const char *scene = scene_name(layer), *object = item.object->name;
    profiler_renderlayer_timer(scene, layer.name, object, item.lod, count_triangles(item), 0);
    ObjectRaise(item.object, event);
    profiler_renderlayer_cpu_end(UtilsHash(scene), UtilsHash(layer.name), UtilsHash(object));
}

void render_times_add(const RenderLayer &layer, const RenderItem &item, float gpu_milliseconds) {
    profiler_renderlayer_gpu(UtilsHash(scene_name(layer)), UtilsHash(layer.name),
                             UtilsHash(item.object->name), gpu_milliseconds);
}
