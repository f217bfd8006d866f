// Which cells of an object grid its viewer has in view.
#include "objs/base/tuvo_profiler.h"
#include "objs/gfx/tuvo_gfxstate.h"
#include "objs/math/tuvo_bounds.h"
#include "objs/math/tuvo_matrix.h"
#include "objs/math/tuvo_vector.h"
#include "objs/scene/tuvo_gridcells.h"

#include <algorithm>
#include <cmath>

// Plates lie on the ground, and so does whatever they are measured from.
struct Measure {
    float size;
    bool is_flat;
    vec3 eye;

    explicit Measure(const ObjectGrid &grid, vec3 place)
        : size(grid.cell_size), is_flat(grid.cell_type == kPlates), eye(place) {
        if (is_flat) eye.z = 0;
    }
    vec3 low(const ObjectCell &cell) const {
        float x = float(cell.coord.x), y = float(cell.coord.y), z = float(cell.coord.z);
        return {x * size, y * size, is_flat ? 0 : z * size};
    }
    vec3 center(const ObjectCell &cell) const {
        float half = size / 2;
        return low(cell) + vec3{half, half, is_flat ? 0 : half};
    }
    // To the cell's nearest point
    vec3 way(const ObjectCell &cell) const {
        vec3 from = low(cell), to = from + vec3{size, size, is_flat ? 0 : size};
        return eye - VecMax(from, VecMin(to, eye));
    }
};

template <class IsInView> static bool decide(ObjectGrid *grid, IsInView is_in_view) {
    bool has_changed = false;
    for (ObjectCell &cell : grid->cells) {
        bool in_view = is_in_view(cell);
        if (cell.is_counted == in_view && bool(cell.flags & kCellInView) == in_view) continue;
        grid_show_cell(grid, &cell, in_view);
        has_changed = true;
    }
    return has_changed;
}

static bool objectgrid_cartesian(ObjectGrid *grid, vec3 eye) {
    float size = grid->cell_size, reach = grid->viewer_distance;
    auto first = [&](float at) { return std::floor((at - reach) / size); };
    auto last = [&](float at) { return std::floor((at + reach) / size); };
    vec3 from = {first(eye.x), first(eye.y), 0}, to = {last(eye.x), last(eye.y), 0};
    if (grid->cell_type == kVoxels) {
        from.z = first(eye.z);
        to.z = last(eye.z);
    }
    auto is_within = [](int32_t at, float from, float to) { return float(at) >= from && float(at) <= to; };
    return decide(grid, [&](const ObjectCell &cell) {
        return is_within(cell.coord.x, from.x, to.x) && is_within(cell.coord.y, from.y, to.y) &&
               is_within(cell.coord.z, from.z, to.z);
    });
}

static bool objectgrid_globe(ObjectGrid *grid, vec3 eye) {
    Measure measure(*grid, eye);
    float reach = grid->viewer_distance * grid->viewer_distance;
    return decide(grid, [&](const ObjectCell &cell) {
        vec3 way = measure.way(cell);
        return reach >= VecDot(way, way);
    });
}

static bool objectgrid_tube(ObjectGrid *grid, vec3 eye) {
    Measure measure(*grid, eye);
    float reach = grid->viewer_distance * grid->viewer_distance;
    return decide(grid, [&](const ObjectCell &cell) {
        vec3 way = measure.way(cell);
        return reach >= VecDot(way, way) && grid->viewer_height / 2 >= std::abs(way.z);
    });
}

// All in front of the viewer, wherever up or down it looks, and the cell that it stands in.
static bool see_ahead(ObjectGrid *grid, const GridView &view, const Measure &measure) {
    static constexpr float kRadians = 0.017453f;
    float heading = mat4_get_rot(view.viewer).z * kRadians;
    vec3 ahead = {-std::sin(heading), std::cos(heading), 0};
    float reach = view.distance * view.distance;
    return decide(grid, [&](const ObjectCell &cell) {
        vec3 way = measure.way(cell), from_center = measure.eye - measure.center(cell);
        return reach >= VecDot(way, way) && view.height / 2 >= std::abs(way.z) &&
               (measure.size >= VecMagnitude(from_center) || VecDot(ahead, from_center) <= 0);
    });
}

static bool objectgrid_pyramid(ObjectGrid *grid, const GridView &view, vec3 eye) {
    Measure measure(*grid, eye);
    if (view.angle == 180) return see_ahead(grid, view, measure);
    static constexpr float kNear = 0.001f;
    mat4 projection = mat4_perspective(view.angle, view.aspect, kNear, view.distance);
    clip frustum = clip_build(mat4_mul(projection, mat4_inverse(view.viewer)));
    return decide(grid, [&](const ObjectCell &cell) {
        vec3 center = measure.center(cell);
        return ClipAABB(frustum, center, vec3{1, 1, 1} * (measure.size / 2)) &&
               VecDistance(measure.eye, center) < view.distance;
    });
}

static bool see(ObjectGrid *grid, const GridView &view) {
    vec3 eye = mat4_get_loc(view.viewer);
    switch (view.method) {
    case kCartesian:
        return objectgrid_cartesian(grid, eye);
    case kPyramid:
        return objectgrid_pyramid(grid, view, eye);
    case kTube:
        return objectgrid_tube(grid, eye);
    case kGlobe:
        return objectgrid_globe(grid, eye);
    default:
        return false;
    }
}

bool ObjectGridUpdate(ObjectGrid *grid) {
    const Object *viewer = grid->viewer;
    if (!viewer) return false;
    ProfilerZone zone("ObjectGridUpdate");
    GridView view = {.viewer = viewer->model_matrix,
                     .method = grid->viewer_method,
                     .angle = grid->viewer_angle,
                     .height = grid->viewer_height,
                     .distance = grid->viewer_distance,
                     .cell_changes = grid_cell_changes};
    if (view.method == kPyramid) {
        quad window = GfxGetViewport();
        view.aspect = float(window.width) / float(window.height);
    }
    if (grid->view == view) return false;
    grid->view = view;
    return see(grid, view);
}
