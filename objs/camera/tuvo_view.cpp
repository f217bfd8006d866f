#include "objs/camera/tuvo_view.h"

#include "objs/base/tuvo_event.h"
#include "objs/gfx/tuvo_gfx.h"

#include <utility>

View app_view;

static void look() {
    Camera *camera = app_view.camera;
    camera->position = mat4_get_loc(app_view.place);
    camera->direction = VecNormalizeFast(Vec4ToVec3(app_view.place.r2));
    app_event.camera = camera;
}

void ViewBegin(Camera *camera, Object *eye) {
    ViewEnd();
    app_view = {.camera = camera, .eye = eye, .place = eye->model_matrix};
    if (eye != camera->object) camera->view_matrix = mat4_inverse(app_view.place);
    look();
}

void ViewEnd() {
    View ended = std::exchange(app_view, {});
    if (Camera *camera = ended.camera) {
        if (ended.eye != camera->object) camera->view_matrix = mat4_inverse(camera->object->model_matrix);
        ObjectRaise(camera->object, kOnDisplay);
    }
    app_event.camera = nullptr;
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
