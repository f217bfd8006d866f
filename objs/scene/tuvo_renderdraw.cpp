// Draws render layers.
#include "objs/base/tuvo_scope.h"
#include "objs/camera/tuvo_probe.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/camera/tuvo_view.h"
#include "objs/material/tuvo_drawpass.h"
#include "objs/mesh/tuvo_mesh.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_scene.h"
#include "objs/scene/tuvo_renderlist.h"
#include "objs/scene/tuvo_rendertimes.h"
#include "objs/sensor/tuvo_ray.h"

#include <optional>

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

// Its script may set what the material needs that is about to paint, if one is: objects have their own.
// Captures tell the probe's object themselves. False when there is nothing to draw into any more.
static bool tell_camera_of_draw(Material *material) {
    Holding told(&app_event.material, material);
    app_event.material_pass = 0;
    if (app_view.camera && !app_view.is_capture) ObjectRaise(app_view.camera->object, kOnDraw);
    return !ViewIsLost();
}

// The matrices stay those of the camera before: that is the picture which such a pass works on.
static void paint(RenderLayer *layer) {
    std::optional<DrawView> place;
    if (Camera *camera = app_view.camera) place = {camera->position, camera->direction};
    bool has_target = tell_camera_of_draw(layer->material);
    Material *material = layer->material;
    if (!has_target || !material) return;
    MaterialDrawPasses(material, nullptr, [&] {
        if (MaterialDraw(material, {.view = place ? &*place : nullptr})) draw_quad();
    });
}

static void draw_full_screen(RenderLayer *layer) {
    do {
        paint(layer);
    } while (ViewTurnsOver());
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
    if (MaterialDraw(material, input)) GeometryDrawPrimitive(*shown.lod, input.primitive);
}

static void draw_geometry(const DrawCall &call, size_t part) {
    ProfilerZone zone("renderlayer_draw_geometry");
    Object *object = call.item.object;
    ShownPart shown = ObjectGetPart(*object, call.item.lod, part);
    MaterialDrawInput input = {.object = object, .view = &call.view};
    for (size_t i = 0, count = shown.geometry ? shown.lod->primitives.size() : 0; i < count; ++i) {
        Material *material =
            object->kind->get_material(object->data.record, call.item.lod, part, uint32_t(call.layer.cap), i);
        if (!MaterialIsUsable(material)) continue;
        input.primitive = uint16_t(i);
        MaterialDrawPasses(material, object, [&] { draw_primitive(call.item, part, material, input); });
    }
}

static void draw_object(const DrawCall &call) {
    const Object &object = *call.item.object;
    if (object.kind->draw) return object.kind->draw(object.data.record, call);
    FrontFaceDirection front = gfx->state.polygon.now().front_face;
    if (object.flags & kObjectMirror) GfxFrontFace(front.value ? 0 : 1);
    for (size_t part = 0; part < ObjectCountParts(object, call.item.lod); ++part) {
        const mat4 *matrix = ObjectGetPart(object, call.item.lod, part).matrix;
        GfxPlaceScope place(matrix ? *matrix : object.model_matrix);
        draw_geometry(call, part);
    }
    GfxFrontFace(front);
}

// Scripts may remove objects, and the layer itself, meanwhile. What they give no distance isn't drawn.
static void draw_items(RenderLayer *layer, const DrawView &view) {
    for (size_t i = 0; i < layer->renderlist.size(); ++i) {
        RenderItem item = layer->renderlist[i];
        Object *object = item.object;
        if (object->freed || object->bounds.distance <= 0) continue;
        app_event.lod_index = item.lod;
        object->flags &= ~kObjectSkipDraw;
        RenderTimesRaise(*layer, item, kOnDraw);
        if (object->freed || object->flags & kObjectSkipDraw) continue;
        RenderTimesDraw(layer, item, [&] { draw_object({*layer, item, view}); });
        RenderTimesRaise(*layer, item, kOnDisplay);
    }
}

// A camera that has something before it gives way to another, for as long as the view stays open and scripts
// leave that one there.
static Camera *choose_camera(Camera *camera) {
    if (!camera) return nullptr;
    if (camera == app_view.asked && app_view.camera) return app_view.camera;
    return CameraHasHitRay(camera) ? CameraGetChildCamera(camera) : camera;
}

// What the layer is seen through: its own camera or, without one, that of the layer before.
static void open_view(const RenderLayer &layer) {
    if (app_view.is_capture) return;
    bool has_picture = MaterialIsUsable(layer.material); // which needs no camera
    RefOf<Camera> asked = layer.camera || has_picture ? layer.camera : app_view.asked;
    RefOf<Camera> camera = choose_camera(asked);
    RefOf<Object> eye = camera == asked ? layer.place : nullptr; // the other sees past it from its own place
    if (!eye && camera) eye = layer.camera ? camera->object : +app_view.eye;
    bool computes = has_picture && layer.material->shader->compute;
    bool is_open = camera == app_view.camera && eye == app_view.eye && !layer.material && !app_view.computes;
    if (is_open) return;
    ViewEnd();
    if (!camera || !eye) return;
    ViewBegin(camera, eye, computes);
    app_view.asked = asked;
}

// A layer without a picture of its own may be there for the probes that it shows.
static bool is_for_probes(const RenderLayer &layer) {
    return !layer.camera && !layer.material && !app_view.is_capture && ProbesAreIn(layer);
}

void RenderLayerDraw(RenderLayer *layer) {
    ProfilerZone zone("RenderLayerDraw");
    RefHold hold;
    if (is_for_probes(*layer)) {
        ViewEnd();
        return ProbesUpdate(*layer, nullptr);
    }
    open_view(*layer);
    app_event.framebuffer_pass = 0; // also where the view goes on
    if (app_view.is_resting) return;
    if (MaterialIsUsable(layer->material)) return draw_full_screen(layer);

    Camera *camera = app_view.camera;
    if (!camera) return;
    ViewLoadMatrices();
    if (!app_view.is_capture) ProbesUpdate(*layer, camera);
    if (!app_view.camera) return; // their scripts have removed it
    RenderListBuild(layer, *camera);
    do {
        if (tell_camera_of_draw(nullptr)) draw_items(layer, {camera->position, camera->direction});
    } while (ViewIsRepeated());
}
