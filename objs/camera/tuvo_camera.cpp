#include "objs/camera/tuvo_camera.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/camera/tuvo_framebuffer.h"
#include "objs/camera/tuvo_probe.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scene.h"

#include <algorithm>
#include <utility>

Camera *CameraNew(Object *object, int lens_type) {
    Camera *camera = new Camera{.object = object};
    CameraSetLensType(camera, lens_type);
    return camera;
}

void CameraDataFree(Camera *camera) {
    CameraRemoveFrameBuffer(camera);
    RefFree(camera); // render layers lose it
}

static int32_t &lens_type(const Camera &camera) {
    Probe *probe = ObjectGetData<Probe>(camera.object);
    return probe ? probe->lens_type : camera.object->data.subkind;
}

int CameraGetLensType(const Camera *camera) { return lens_type(*camera); }

void CameraSetLensType(Camera *camera, int type) {
    lens_type(*camera) = type == kOrthographic || type == kProjection ? type : kPerspective;
}

void CameraSetOrthoPreset(Camera *camera, int preset) {
    camera->ortho_preset = preset == kFullscreen2d || preset == kManualQuad ? preset : kScreenRatio;
}

// The edges trade places: the picture stands as screens count their rows, from the top.
static mat4 orthographic(Camera *camera, float width, float height) {
    Ortho &ortho = camera->ortho;
    if (camera->ortho_preset == kScreenRatio) ortho = {-1, 1, -height / width, height / width};
    if (camera->ortho_preset == kFullscreen2d) ortho = {0, width, 0, height};
    mat4 projection =
        mat4_ortho(ortho.left, ortho.right, ortho.top, ortho.bottom, camera->clip_start, camera->clip_end);
    if (camera->zoom == 0) return projection;
    float scale = 1 / (width / height * (camera->zoom * 0.5f));
    return mat4_scale(projection, scale, scale, 1);
}

void CameraUpdateProjection(Camera *camera, quad viewport) {
    ProfilerZone zone("CameraUpdateProjection");
    float width = float(viewport.width), height = float(viewport.height);
    switch (lens_type(*camera)) {
    case kPerspective:
        camera->projection_matrix = mat4_perspective(
            camera->fov, width / height, MathClamp(camera->clip_start, 0.01f, 1e9f), camera->clip_end);
        break;
    case kOrthographic:
        camera->projection_matrix = orthographic(camera, width, height);
        break;
    }
}

void CameraUpdateFrustum(Camera *camera) {
    camera->frustum = clip_build(mat4_mul(camera->projection_matrix, camera->view_matrix));
}

// Parallel rays come from the plane where the view begins, not from the camera's place.
vec3 CameraGetWay(const Camera &camera, vec3 place) {
    vec3 way = camera.position - place;
    if (lens_type(camera) != kOrthographic) return way;
    return camera.direction * (VecDot(way, camera.direction) - camera.clip_start);
}

// Where the picture is seen from, which may be another place than the camera's own.
static const mat4 &get_place(const Camera &camera) {
    for (const RenderLayer *layer : camera.object->scene->renderlayers) {
        if (layer->camera == &camera && layer->place) return layer->place->model_matrix;
    }
    return camera.object->model_matrix;
}

void CameraUpdateBounds(Camera *camera, Object *object) {
    camera->view_matrix = mat4_inverse(get_place(*camera));
    if (camera->framebuffer) camera->framebuffer->redraw = true;
    float reach = camera->clip_end;
    if (object->data.subkind == kOrthographic) {
        const Ortho &ortho = camera->ortho;
        reach = std::max({camera->clip_start, reach, ortho.left, ortho.right, ortho.top, ortho.bottom}) *
                (camera->zoom == 0 ? 1 : camera->zoom);
    }
    ObjectSetRange(object, {reach, reach, reach}, {});
}

FrameBuffer *CameraAddFrameBuffer(Camera *camera) {
    if (!camera->framebuffer) camera->framebuffer = FrameBufferNew(camera, false);
    return camera->framebuffer;
}

bool CameraRemoveFrameBuffer(Camera *camera) {
    FrameBuffer *target = std::exchange(camera->framebuffer, nullptr);
    if (target) FrameBufferFree(target);
    return target;
}

void CameraWriteFrameBuffer(const Camera *camera, LuaText *text) {
    if (!camera->framebuffer) return;
    LuaTextLocal(text, "fbo", "cam:AddFrameBuffer()");
    FrameBufferWriteLua(camera->framebuffer, text);
}
