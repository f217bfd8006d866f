#include "objs/camera/tuvo_probe.h"

#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_run.h"
#include "objs/base/tuvo_scope.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/camera/tuvo_view.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scene.h"

#include <algorithm>

static std::vector<Probe *> probes; // all there are: most layers show none, and needn't look for them

static bool is_planar(const Probe &probe) { return probe.object->data.subkind != kEnvironment; }
static bool has_face(const Probe &probe, int face) {
    return face == kNegativeZ || (face >= 0 && face < kFaceCount && !is_planar(probe));
}

Probe *ProbeNew(Object *object, int type) {
    Probe *probe = new Probe{.object = object, .camera = new Camera{.object = object}};
    ProbeSetProbeType(probe, type);
    probes.push_back(probe);
    return probe;
}

void ProbeDataFree(Probe *probe) {
    std::erase(probes, probe);
    CameraDataFree(probe->camera);
    RefFree(probe);
}

void ProbeUpdateBounds(Probe *probe, Object *object) {
    float reach = probe->camera->clip_end;
    ObjectSetRange(object, {reach, reach, reach}, {0, 0, is_planar(*probe) ? -reach : 0});
}

void ProbeRewind(Probe *probe) {
    for (Capture &capture : probe->captures) capture.sync_time = Capture().sync_time;
}

static FrameBuffer *get_target(const Probe &probe) {
    return probe.flags & kProbeDynamic ? probe.camera->framebuffer : nullptr;
}

void ProbeSetProbeType(Probe *probe, int type) {
    bool planar = type != kEnvironment;
    probe->object->data.subkind = planar ? kPlanar : kEnvironment;
    if (FrameBuffer *target = get_target(*probe)) {
        FrameBufferSetMode(target, !planar);
        probe->camera->fov = planar ? 65 : 90;
    } else if (planar) {
        if (probe->cubemap) probe->cubemap = AssetUse<Cubemap>();
    } else if (probe->texture) {
        probe->texture = AssetUse<Texture>();
    }
}

void ProbeSetDynamic(Probe *probe, bool dynamic) {
    if (dynamic) {
        if (probe->texture) probe->texture = AssetUse<Texture>();
        if (probe->cubemap) probe->cubemap = AssetUse<Cubemap>();
        CameraAddFrameBuffer(probe->camera);
        probe->flags |= kProbeDynamic;
    } else {
        CameraRemoveFrameBuffer(probe->camera);
        probe->flags &= ~kProbeDynamic;
    }
    ProbeSetProbeType(probe, probe->object->data.subkind);
}

bool ProbeSetTexture(Probe *probe, Texture *texture) {
    if (probe->flags & kProbeDynamic || !is_planar(*probe)) return false;
    probe->texture = texture;
    if (texture) TextureUpdate(texture, false);
    return true;
}

bool ProbeSetCubemap(Probe *probe, Cubemap *cubemap) {
    if (probe->flags & kProbeDynamic || is_planar(*probe)) return false;
    probe->cubemap = cubemap;
    if (cubemap) CubemapUpdate(cubemap, false);
    return true;
}

bool ProbeSetCapture(Probe *probe, int face, bool enabled, uint8_t fps) {
    if (!has_face(*probe, face)) return false;
    probe->captures[face].enabled = enabled;
    probe->captures[face].fps = fps;
    return true;
}

// Where the camera is for a face. A cubemap's stand along the world's axes, as OpenGL has them.
static mat4 get_place(const Probe &probe, int face) {
    static constexpr struct {
        vec3 direction, up;
    } kFaces[kFaceCount] = {{{1, 0, 0}, {0, -1, 0}},  {{-1, 0, 0}, {0, -1, 0}}, {{0, 1, 0}, {0, 0, 1}},
                            {{0, -1, 0}, {0, 0, -1}}, {{0, 0, 1}, {0, -1, 0}},  {{0, 0, -1}, {0, -1, 0}}};
    const mat4 &model = probe.object->model_matrix;
    if (is_planar(probe)) return model;
    auto [direction, up] = kFaces[face];
    return mat3_to_mat4({Vec3Cross(direction, up), up, -direction}, model.r3);
}

static void set_matrices(Probe *probe, int face, quad viewport) {
    Camera *camera = probe->camera;
    Capture &capture = probe->captures[face];
    CameraUpdateProjection(camera, viewport);
    camera->view_matrix = capture.view_matrix = mat4_inverse(get_place(*probe, face));
    capture.projector_matrix =
        mat4_mul(mat4_bias(), mat4_mul(camera->projection_matrix, camera->view_matrix));
}

Capture ProbeGetCapture(Probe *probe, int face) {
    if (!has_face(*probe, face)) return {.enabled = false, .fps = 0, .sync_time = 0};
    if (!(probe->flags & kProbeDynamic)) set_matrices(probe, face, GfxGetViewport());
    return probe->captures[face];
}

// While pictures are taken, layers draw what they show to the probe. Afterwards everything is as it was.
struct CaptureScope {
    explicit CaptureScope(const Scene &scene)
        : event(&app_event, app_event), view(&app_view, View()), matrix_mode(&gfx->matrix_mode, 0),
          view_matrix(&gfx->view_matrix, mat4()), model_matrix(&gfx->model_matrix, mat4()),
          modelview(&gfx->matrices[0], GfxMatrixStack()), projection(&gfx->matrices[1], GfxMatrixStack()) {
        GfxFrameBegin();
        for (RenderLayer *layer : scene.renderlayers) {
            renderlists.push_back({layer, std::exchange(layer->renderlist, {})});
        }
    }
    ~CaptureScope() {
        for (auto &[layer, renderlist] : renderlists) {
            if (layer) layer->renderlist = std::move(renderlist);
        }
        GfxFrameEnd();
    }

    RefHold hold;
    Holding<EventSubject> event;
    Holding<View> view;
    Holding<int32_t> matrix_mode;
    Holding<mat4> view_matrix, model_matrix;
    Holding<GfxMatrixStack> modelview, projection;
    std::vector<std::pair<RefOf<RenderLayer>, std::vector<RenderItem>>> renderlists;
};

static void read_faces(const FrameBuffer &target, int face) {
    for (int i = 0; i < FrameBuffer::kSlots; ++i) {
        const FrameBufferAttachment &slot = target.color[i];
        if (!slot.read_pixels || !slot.cubemap) continue;
        GfxReadBuffer(GLenum(GL_COLOR_ATTACHMENT0 + i));
        FrameBufferReadPixels(&target, slot.cubemap->faces[face]);
    }
}

// Scripts may end the probe meanwhile, or its target.
static void take_picture(RefOf<Probe> probe, int face) {
    Object *object = probe->object;
    RefOf<FrameBuffer> target = get_target(*probe);
    probe->captures[face].sync_time = app_run.stats.app_time;
    set_matrices(probe, face, {0, 0, target->width, target->height});
    FrameBufferAttachFace(target, face);
    app_view = {};
    app_event.camera = nullptr;
    app_event.face = face;
    ObjectRaise(object, kOnDraw);
    if (!probe || !target) return;
    ViewCapture(probe->camera, get_place(*probe, face), probe->renderlayer_mask);
    SceneDraw(object->scene);
    if (target) read_faces(*target, face);
}

bool ProbeUpdate(Probe *updated) {
    RefOf<Probe> probe = updated;
    std::optional<CaptureScope> scope;
    // What is built anew has lost all of its faces.
    if (FrameBuffer *target = get_target(*updated); target && FrameBufferIsWanted(target))
        ProbeRewind(updated);
    for (int face = kFaceCount - 1; face >= 0; --face) {
        if (!probe || !get_target(*probe)) return scope.has_value();
        const Capture &capture = probe->captures[face];
        if (!has_face(*probe, face) || !capture.enabled || !AppIsDue(capture.fps, capture.sync_time))
            continue;
        if (!scope) {
            scope.emplace(*probe->object->scene);
            FrameBufferBind(get_target(*probe));
        }
        take_picture(probe, face);
    }
    if (scope && probe && get_target(*probe)) FrameBufferFinish(get_target(*probe));
    return true;
}

static bool shows(const RenderLayer &layer, const Probe &probe) {
    const Object &object = *probe.object;
    return object.scene == layer.scene && object.renderlayer_mask & uint32_t(layer.cap) &&
           object.flags & kObjectVisible && get_target(probe);
}

bool ProbesAreIn(const RenderLayer &layer) {
    return std::ranges::any_of(probes, [&](const Probe *probe) { return shows(layer, *probe); });
}

void ProbesUpdate(const RenderLayer &layer, const Camera *camera) {
    std::vector<RefOf<Probe>> shown;
    for (Probe *probe : probes) {
        vec3 place = mat4_get_loc(probe->object->model_matrix);
        bool is_near = !camera || VecDistance(place, camera->position) < camera->clip_end;
        // Once a frame will do, however many layers show it.
        if (!is_near || !shows(layer, *probe) || probe->drawing == layer.scene->drawings) continue;
        probe->drawing = layer.scene->drawings;
        shown.push_back(probe);
    }
    for (const RefOf<Probe> &probe : shown) {
        if (probe && ProbeUpdate(probe) && probe) ObjectRaise(probe->object, kOnDisplay);
    }
}

static void write_picture(const Probe &probe, LuaText *text) {
    const FrameBuffer *target = get_target(probe);
    if (target) {
        LuaTextPrint(text, "prb:SetDynamic(true)\n");
        LuaTextMembers(text, "prb", {{"renderlayer_mask", probe.renderlayer_mask}});
        for (int face = is_planar(probe) ? kNegativeZ : 0; face < kFaceCount; ++face) {
            const Capture &capture = probe.captures[face];
            LuaTextPrint(text, "prb:SetCapture(%d,%b,%u)\n", face, capture.enabled, capture.fps);
        }
        LuaTextLocal(text, "fbo", "prb.camera.framebuffer");
        FrameBufferWriteLua(target, text);
    } else if (uint32_t uid = probe.texture.uid()) {
        LuaTextPrint(text, "prb:SetTexture(Lib:GetTexture(%u))\n", uid);
    } else if (uint32_t uid = probe.cubemap.uid()) {
        LuaTextPrint(text, "prb:SetCubemap(Lib:GetCubemap(%u))\n", uid);
    }
}

void ProbeWriteLua(const Probe *probe, LuaText *text) {
    const Camera &camera = *probe->camera;
    LuaTextMembers(text, "prb", {{"flags", probe->flags & ~kProbeDynamic}});
    write_picture(*probe, text);
    LuaTextMembers(text, "prb", {{"lens_type", probe->lens_type}});
    LuaTextMembers(text, "prb.camera",
                   {{"fov", camera.fov},
                    {"zoom", camera.zoom},
                    {"clip_start", camera.clip_start},
                    {"clip_end", camera.clip_end}});
}
