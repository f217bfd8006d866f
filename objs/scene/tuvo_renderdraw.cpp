// Draws render layers.
#include "objs/base/tuvo_scope.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/material/tuvo_drawpass.h"
#include "objs/mesh/tuvo_mesh.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_scene.h"
#include "objs/scene/tuvo_renderlist.h"
#include "objs/scene/tuvo_rendertimes.h"
#include "objs/sensor/tuvo_ray.h"

#include <optional>

// Whether the matrices in force are those of the event block's camera.
static bool is_set_up;

// Whose place the event block's camera is at.
static RefOf<Object> eye;

// A camera that has something before it gives way to another, for the whole pass.
static Camera *choose_camera(Camera *camera) {
    static RefOf<Camera> asked, chosen;
    if (!camera || (is_set_up && camera == asked && chosen)) return camera ? +chosen : nullptr;
    asked = camera;
    chosen = CameraHasHitRay(camera) ? CameraGetChildCamera(camera) : camera;
    return chosen;
}

static void select_matrices(MatrixMode mode) { gfx->matrix_mode = mode.value; }

static void look_through(Camera *camera) {
    const mat4 &model = eye->model_matrix;
    camera->position = mat4_get_loc(model);
    camera->direction = VecNormalizeFast(Vec4ToVec3(model.r2));
    app_event.camera = camera;
}

static void set_up(Camera *camera) {
    look_through(camera);
    is_set_up = true;
    CameraUpdateProjection(camera, GfxGetViewport());
    CameraUpdateFrustum(camera);

    select_matrices("kProjectionMatrix");
    GfxLoadMatrix(camera->projection_matrix);
    select_matrices("kModelViewMatrix");
    GfxLoadMatrix(camera->view_matrix);
    gfx->view_matrix = camera->view_matrix;
}

void RenderPassEnd() {
    is_set_up = false;
    if (app_event.camera) ObjectRaise(app_event.camera->object, kOnDisplay);
}

// Texture coordinates count the view's pixels.
static void draw_quad() {
    static constexpr uint8_t kPosition = 0, kTexCoord0 = 4; // where shaders expect them
    struct Corner {
        vec2 position, pixel;
    };
    quad view = GfxGetViewport();
    float width = float(view.width), height = float(view.height);
    const Corner corners[] = {
        {{1, 1}, {width, height}}, {{-1, 1}, {0, height}}, {{1, -1}, {width, 0}}, {{-1, -1}, {0, 0}}};
    GfxBindVertexArray(0);
    GfxBindBuffer(GL_ARRAY_BUFFER, 0);
    GfxEnableOnlyVertexAttribArray(1 << kPosition | 1 << kTexCoord0);
    GfxVertexAttribPointer(kPosition, 2, sizeof(Corner), &corners[0].position);
    GfxVertexAttribPointer(kTexCoord0, 2, sizeof(Corner), &corners[0].pixel);
    GfxDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

// The matrices stay those of the camera before: that is the picture which such a pass works on.
static void draw_full_screen(RenderLayer *layer, Camera *camera) {
    app_event.camera = nullptr;
    std::optional<DrawView> view;
    if (camera) {
        look_through(camera);
        view = {camera->position, camera->direction};
        ObjectRaise(camera->object, kOnDraw);
    }
    Material *material = layer->material;
    if (!material) return;
    MaterialDrawPasses(material, nullptr, [&] {
        MaterialDraw(material, {.view = view ? &*view : nullptr});
        draw_quad();
    });
}

// Whatever a script may have removed by then is looked up again.
static void draw_primitive(const RenderItem &item, size_t part, Material *material, MaterialDrawInput input) {
    const Object &object = *item.object;
    object.kind->bind_part(object.data.record, item.lod, part);
    ShownPart shown = ObjectGetPart(object, item.lod, part);
    if (!shown.geometry || input.primitive >= shown.lod->primitives.size()) return;
    input.world_normals = shown.world_normals;
    const VertexConfig &config = shown.geometry->vertexconfig;
    input.layout = {config.stride, config.attributes};
    MaterialDraw(material, input);
    GeometryDrawPrimitive(*shown.lod, input.primitive);
}

static void draw_geometry(const DrawCall &call, size_t part) {
    ProfilerZone zone("renderlayer_draw_geometry");
    Object *object = call.item.object;
    ShownPart shown = ObjectGetPart(*object, call.item.lod, part);
    MaterialDrawInput input = {.variables = &object->variables, .view = &call.view};
    input.mirrored = object->flags & kObjectMirror;
    for (size_t i = 0, count = shown.geometry ? shown.lod->primitives.size() : 0; i < count; ++i) {
        Material *material =
            object->kind->get_material(object->data.record, call.item.lod, part, uint32_t(call.layer.cap), i);
        if (!MaterialIsUsable(material)) continue;
        input.primitive = uint16_t(i);
        MaterialDrawPasses(material, object, [&] { draw_primitive(call.item, part, material, input); });
    }
}

// Scripts may select other matrices in any event.
static void draw_at(const mat4 &place, const DrawCall &call, size_t part) {
    select_matrices("kModelViewMatrix");
    GfxPushMatrix();
    GfxMultiplyMatrix(place);
    gfx->model_matrix = place;
    draw_geometry(call, part);
    select_matrices("kModelViewMatrix");
    GfxPopMatrix();
}

static void draw_object(const DrawCall &call) {
    const Object &object = *call.item.object;
    if (object.kind->draw) return object.kind->draw(object.data.record, call);
    FrontFaceDirection front = gfx->state.polygon.now().front_face;
    if (object.flags & kObjectMirror) GfxFrontFace(front.value ? 0 : 1);
    for (size_t part = 0; part < ObjectCountParts(object, call.item.lod); ++part) {
        const mat4 *place = ObjectGetPart(object, call.item.lod, part).matrix;
        draw_at(place ? *place : object.model_matrix, call, part);
    }
    GfxFrontFace(front);
}

// Scripts may remove objects, and the layer itself, meanwhile.
static void draw_items(RenderLayer *layer, const DrawView &view) {
    for (size_t i = 0; i < layer->renderlist.size(); ++i) {
        RenderItem item = layer->renderlist[i];
        Object *object = item.object;
        if (object->freed) continue;
        app_event.lod_index = item.lod;
        object->flags &= ~kObjectSkipDraw;
        RenderTimesRaise(*layer, item, kOnDraw);
        if (object->freed || object->flags & kObjectSkipDraw) continue;
        RenderTimesDraw(layer, item, [&] { draw_object({*layer, item, view}); });
        RenderTimesRaise(*layer, item, kOnDisplay);
    }
}

void RenderLayerDraw(RenderLayer *layer) {
    ProfilerZone zone("RenderLayerDraw");
    RefHold hold;
    RefOf<Camera> camera = choose_camera(layer->camera); // scripts that hear of the pass's end may free it
    RefOf<Object> place = layer->place || !camera ? +layer->place : camera->object;
    if (layer->material || (camera && (camera != app_event.camera || place != eye))) RenderPassEnd();
    if (camera) eye = place;
    if (MaterialIsUsable(layer->material)) return draw_full_screen(layer, camera);

    if (!camera) camera = app_event.camera;
    if (!camera) return;
    if (!eye) eye = camera->object;
    std::optional<Holding<mat4>> view;
    if (eye != camera->object) view.emplace(&camera->view_matrix, mat4_inverse(eye->model_matrix));
    if (camera != app_event.camera || !is_set_up) set_up(camera);
    RenderListBuild(layer, *camera);
    ObjectRaise(camera->object, kOnDraw);
    draw_items(layer, {camera->position, camera->direction});
}
