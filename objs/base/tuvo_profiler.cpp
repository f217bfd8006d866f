#include "objs/base/tuvo_profiler.h"

#include <iterator>

_Pro *pro;

void ProfilerStart(int32_t mode) {
    if (!pro) pro = new _Pro;
    pro->mode = mode >= 1 && mode <= 9 ? mode : 0;
}

void ProfilerStop() {
    delete pro;
    pro = nullptr;
}

void ProfilerClear() {
    if (!pro) return;
    uint32_t now = utils_microseconds();
    for (ProfilerZoneTimes &zone : pro->zones) {
        zone.calls = zone.self_time = zone.total_time = 0;
        zone.start = zone.segment_start = now; // for those that are open
    }
    pro->sounds.clear();
    for (int i = 0; i < kProfilerCounters; ++i) {
        if (i != kCountSoundStream) pro->counts[i] = {};
    }
}

void ProfilerFrameBegin() {
    if (!pro) return;
    pro->window_open = true;
    pro->depth = 0;
    pro->counting = 1u << kCountSocketRecv | 1u << kCountSocketSend;
    if (pro->mode == 2 || pro->mode == 3) pro->counting |= (1u << kCountSoundStream) - 1;
    if (pro->mode >= 4 && pro->mode <= 6) pro->counting |= 1u << kCountSoundStream;
}

void ProfilerFrameEnd() {
    if (!pro) return;
    pro->window_open = false;
    pro->counting = 0;
}

static uint32_t zone_index(uint32_t id, const char *name) {
    auto [place, is_new] = pro->zone_of_id.try_emplace(id, uint32_t(pro->zones.size()));
    if (is_new) {
        std::string &shown = pro->zones.emplace_back().name;
        shown = name;
        size_t module_end = shown.find('/') == shown.npos ? shown.find('_') : shown.npos;
        if (module_end != shown.npos) shown[module_end] = ':';
    }
    return place->second;
}

static bool zones_are_on() { return pro && pro->window_open && pro->mode <= 5; }

void ProfilerZoneBegin(uint32_t id, const char *name) {
    if (!zones_are_on() || pro->depth++ >= std::size(pro->stack)) return;
    uint32_t now = utils_microseconds();
    uint32_t *place = &pro->stack[pro->depth - 1];
    if (pro->depth > 1) {
        ProfilerZoneTimes &outer = pro->zones[place[-1]];
        outer.self_time += now - outer.segment_start;
    }
    *place = zone_index(id, name);
    ProfilerZoneTimes &zone = pro->zones[*place];
    ++zone.calls;
    zone.start = zone.segment_start = now;
}

void ProfilerZoneEnd() {
    if (!zones_are_on() || pro->depth == 0 || --pro->depth >= std::size(pro->stack)) return;
    uint32_t now = utils_microseconds();
    ProfilerZoneTimes &zone = pro->zones[pro->stack[pro->depth]];
    zone.self_time += now - zone.segment_start;
    zone.total_time += now - zone.start;
    if (pro->depth) pro->zones[pro->stack[pro->depth - 1]].segment_start = now;
}

void profiler_renderlayer_timer(const char *scene, const char *layer, const char *object, int32_t a,
                                int32_t b, int32_t c) {
    if (!pro || pro->mode != 7) return;
    ProfilerLayerTimer &timer = pro->layer_timers[{UtilsHash(scene), UtilsHash(layer), UtilsHash(object)}];
    if (timer.hits++ == 0) {
        timer.scene_name = scene;
        timer.layer_name = layer;
        timer.object_name = object;
    }
    timer.values = {a, b, c};
    timer.start = utils_microseconds();
}

static ProfilerLayerTimer *find_layer_timer(uint32_t scene, uint32_t layer, uint32_t object) {
    if (!pro || pro->mode != 7) return nullptr;
    auto found = pro->layer_timers.find({scene, layer, object});
    return found == pro->layer_timers.end() ? nullptr : &found->second;
}

static ProfilerLayerTimer *stop_layer_timer(uint32_t scene, uint32_t layer, uint32_t object) {
    ProfilerLayerTimer *timer = find_layer_timer(scene, layer, object);
    if (timer) timer->cpu_time += utils_microseconds() - timer->start;
    return timer;
}

void profiler_renderlayer_cpu_end(uint32_t scene, uint32_t layer, uint32_t object) {
    if (ProfilerLayerTimer *timer = stop_layer_timer(scene, layer, object))
        timer->start = utils_microseconds();
}

void profiler_renderlayer_cpu_begin(uint32_t scene, uint32_t layer, uint32_t object) {
    stop_layer_timer(scene, layer, object);
}

void profiler_renderlayer_gpu(uint32_t scene, uint32_t layer, uint32_t object, float milliseconds) {
    if (ProfilerLayerTimer *timer = find_layer_timer(scene, layer, object)) timer->gpu_time += milliseconds;
}
