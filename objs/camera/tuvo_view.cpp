#include "objs/camera/tuvo_view.h"

#include "objs/base/tuvo_event.h"
#include "objs/object/tuvo_scene.h"

#include <utility>

View app_view;

static FrameBuffer *get_target() { return app_view.camera ? app_view.camera->framebuffer : nullptr; }

static void look() {
    Camera *camera = app_view.camera;
    camera->position = mat4_get_loc(app_view.place);
    camera->direction = VecNormalizeFast(Vec4ToVec3(app_view.place.r2));
    app_event.camera = camera;
}

// Layers with a material may paint over a picture that others have begun in the same drawing of the scene.
static void bind_target(FrameBuffer *target) {
    uint32_t drawing = app_view.camera->object->scene->drawings;
    app_view.is_resting = !FrameBufferIsWanted(target) && target->drawing != drawing;
    if (app_view.is_resting) return;
    target->drawing = drawing;
    app_view.outer = GfxGetTarget();
    FrameBufferBind(target);
}

void ViewBegin(Camera *camera, Object *eye, bool computes) {
    ViewEnd();
    app_view = {.camera = camera, .eye = eye, .place = eye->model_matrix, .computes = computes};
    camera->view_matrix = mat4_inverse(app_view.place);
    look();
    if (computes || !camera->framebuffer) return;
    ObjectRaise(camera->object, kOnBegin);
    if (FrameBuffer *target = get_target()) bind_target(target);
}

bool ViewIsLost() {
    const FrameBuffer *target = get_target(); // it may have been replaced
    return app_view.outer && !(target && target->framebuffer_id);
}

static void finish_picture() {
    if (ViewIsLost()) return;
    FrameBufferFinish(get_target());
    ObjectRaise(app_view.camera->object, kOnEnd);
}

void ViewEnd() {
    if (app_view.outer) {
        finish_picture();
        GfxSetTarget(*app_view.outer);
    }
    View ended = std::exchange(app_view, {});
    if (ended.camera && !ended.is_resting) ObjectRaise(ended.camera->object, kOnDisplay);
    app_event.camera = nullptr;
    app_event.framebuffer_pass = 0;
}

static bool is_repeated() {
    static constexpr int kMostPasses = 255;
    FrameBuffer *target = app_view.outer ? get_target() : nullptr;
    return target && std::exchange(target->redraw, false) && app_event.framebuffer_pass + 1 < kMostPasses;
}

bool ViewIsRepeated() {
    if (!is_repeated()) return false;
    ++app_event.framebuffer_pass;
    if (get_target()->update) FrameBufferBind(get_target());
    return true;
}

bool ViewTurnsOver() {
    if (!is_repeated()) return false;
    finish_picture();
    ++app_event.framebuffer_pass;
    if (app_view.camera) ObjectRaise(app_view.camera->object, kOnBegin);
    if (FrameBuffer *target = get_target()) FrameBufferBind(target);
    return true;
}

static void load(MatrixMode mode, const mat4 &matrix) {
    gfx->matrix_mode = mode.value;
    GfxLoadMatrix(matrix);
}

void ViewLoadMatrices() {
    if (std::exchange(app_view.has_matrices, true)) return;
    Camera *camera = app_view.camera;
    CameraUpdateProjection(camera, GfxGetViewport());
    CameraUpdateFrustum(camera);
    load("kProjectionMatrix", camera->projection_matrix);
    load("kModelViewMatrix", camera->view_matrix);
    gfx->view_matrix = camera->view_matrix;
}

void ViewCapture(Camera *camera, const mat4 &place, int32_t layers) {
    app_view = {.camera = camera, .place = place, .layers = layers, .is_capture = true};
    look();
    ViewLoadMatrices(); // for pictures that work on what is behind everything
}
