#include "objs/scene/tuvo_occlusion.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_scope.h"
#include "objs/gfx/tuvo_gfxdraw.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/mesh/tuvo_occluder.h"

#include <array>
#include <bit>
#include <cmath>

using Corners = std::array<vec3, 8>;

static void draw_mesh(const Occluder &occluder) {
    Mesh *mesh = occluder.mesh;
    MeshBindLOD(mesh, 0); // may run a side file, which is a script
    mesh = occluder.mesh;
    if (!mesh || mesh->geometry.lods.empty()) return;
    GfxUseProgram(fallback_shader->program);
    if (gfx->state.active.now().vertex_array == gfx->default_vertex_array) {
        const VertexConfig &config = mesh->geometry.vertexconfig;
        ShaderSetBuiltInAttributes(*fallback_shader, {config.stride, config.attributes});
    }
    ShaderSetBuiltInUniforms(fallback_shader);
    const GeometryLOD &lod = mesh->geometry.lods[0];
    for (size_t i = 0; i < lod.primitives.size(); ++i) GeometryDrawPrimitive(lod, i);
}

// Scripts may remove it, or make another kind of object of it.
static void draw_occluder(Object *object, const mat4 &view) {
    if (object->freed) return;
    ObjectRaise(object, kOnDraw);
    if (object->freed) return;
    if (const Occluder *occluder = ObjectGetData<Occluder>(object)) {
        occluder->double_sided ? GfxDisable("kCullFace") : GfxEnable("kCullFace");
        GfxFrontFace(object->flags & kObjectMirror ? 0 : 1);
        gfx->matrices[0].top() = mat4_mul(view, object->model_matrix);
        gfx->model_matrix = object->model_matrix;
        draw_mesh(*occluder);
    }
    ObjectRaise(object, kOnDisplay);
}

// Lines and points are seen, but no pixel's middle lies in the boxes around them.
static bool has_surface(const bbox &box) {
    vec3 x = box.p1 - box.p0, y = box.p4 - box.p0, z = box.p3 - box.p0;
    return !VecIsZero(Vec3Cross(x, y)) || !VecIsZero(Vec3Cross(y, z)) || !VecIsZero(Vec3Cross(z, x));
}

// Nothing hides what the view begins in.
static bool reaches_eye(const Corners &box, vec4 near) {
    for (vec3 corner : box) {
        if (VecDot(Vec4ToVec3(near), corner) + near.w < 0) return true;
    }
    return false;
}

// Without waiting: the answer before holds until there is another.
static void take_answer(OcclusionQuery *query) {
    uint32_t is_there = 0, is_seen = 1;
    ProfilerCall("GfxGetQueryObject", glGetQueryObjectuiv, query->query, GL_QUERY_RESULT_AVAILABLE,
                 &is_there);
    if (!is_there) return;
    ProfilerCall("GfxGetQueryObject", glGetQueryObjectuiv, query->query, GL_QUERY_RESULT, &is_seen);
    query->is_hidden = !is_seen;
    query->is_asked = false;
}

// Boxes whose queries are free for a new question.
struct Asked {
    std::vector<OcclusionQuery *> queries;
    std::vector<Corners> boxes;

    void add(OcclusionQuery *query, const Corners &box) {
        static constexpr size_t kOrder[] = {3, 2, 7, 6, 0, 1, 4, 5}; // as the strip of elements expects them
        Corners &corners = boxes.emplace_back();
        for (size_t i = 0; i < corners.size(); ++i) corners[i] = box[kOrder[i]];
        queries.push_back(query);
    }
};

// After a cut, or a leap of the item, the answer is about another sight.
static bool is_seen_anew(vec3 before, vec3 now) {
    static constexpr float kLeap = 0.1f; // of the distance
    return VecDistance(before, now) > kLeap * VecMagnitude(now);
}

static bool is_hidden(RenderLayer *layer, const RenderItem &item, const Camera &camera, Asked *asked) {
    Object *object = item.object;
    if (object->freed) return false;
    if (!(object->kind->mask & layer->occlusion_mask) || object->bounds.clip_precision > kHigh) return false;
    Corners box = std::bit_cast<Corners>(object->bounds.box);
    if (!has_surface(object->bounds.box) || reaches_eye(box, camera.frustum.p5)) return false;
    OcclusionQuery *query = &layer->queries[std::bit_cast<uint64_t>(RefSelf(object))];
    query->list = layer->lists;
    if (query->is_asked) take_answer(query);
    vec3 way = object->bounds.center - camera.position;
    if (is_seen_anew(query->way, way)) query->is_hidden = false;
    if (!query->is_asked) {
        query->way = way;
        asked->add(query, box);
    }
    if (query->is_hidden) object->bounds.distance = -std::fabs(object->bounds.distance);
    return query->is_hidden;
}

static void ask(const Asked &asked, const mat4 &view, GLenum target) {
    static constexpr uint8_t kPosition = 0; // where shaders expect it
    GfxUseProgram(fallback_shader->program);
    GfxDisable("kDepthMask");
    GfxDisable("kCullFace");
    // An occluder may have the very shape of the wall that is seen. The first number covers what rounding the
    // corners to parts of a pixel does to steep sides; with more, they would reach through walls before them.
    GfxDepthFunc("kLequal");
    GfxEnable("kPolygonOffsetFill");
    GfxPolygonOffset(-1 / 16.0f, -1);
    GfxBindVertexArray(0);
    GfxBindBuffer(GL_ARRAY_BUFFER, gfx->box_vertices);
    GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, gfx->box_elements);
    GfxEnableOnlyVertexAttribArray(1 << kPosition);
    gfx->matrices[0].top() = view;
    ShaderSetBuiltInUniforms(fallback_shader);
    GfxBufferData(GL_ARRAY_BUFFER, uint32_t(asked.boxes.size() * sizeof(Corners)), asked.boxes.data(),
                  GL_DYNAMIC_DRAW);
    for (size_t i = 0; i < asked.queries.size(); ++i) {
        OcclusionQuery *query = asked.queries[i];
        query->is_asked = true;
        if (!query->query) ProfilerCall("GfxGenQuery", glGenQueries, 1, &query->query);
        GfxVertexAttribPointer(kPosition, 3, sizeof(vec3), reinterpret_cast<void *>(i * sizeof(Corners)));
        ProfilerCall("GfxBeginQuery", glBeginQuery, target, query->query);
        GfxDrawElements(GL_TRIANGLE_STRIP, 14, 2, nullptr);
        ProfilerCall("GfxEndQuery", glEndQuery, target);
    }
}

// With as many samples as the picture has, so that they see the same.
static void bind_target() {
    GfxDepthTarget &target = gfx->box_target;
    quad view = GfxGetViewport();
    int32_t samples = gfx_read(GL_SAMPLES);
    if (!target.framebuffer) {
        ProfilerCall("GfxGenFramebuffer", glGenFramebuffers, 1, &target.framebuffer);
        ProfilerCall("GfxGenRenderbuffer", glGenRenderbuffers, 1, &target.buffer);
    }
    GfxBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    GfxViewport(0, 0, view.width, view.height);
    if (target.width == view.width && target.height == view.height && target.samples == samples) return;
    target.width = view.width;
    target.height = view.height;
    target.samples = samples;
    ProfilerCall("GfxBindRenderbuffer", glBindRenderbuffer, GL_RENDERBUFFER, target.buffer);
    ProfilerCall("GfxRenderbufferStorage", glRenderbufferStorageMultisample, GL_RENDERBUFFER, samples,
                 GL_DEPTH_COMPONENT24, view.width, view.height);
    ProfilerCall("GfxFramebufferRenderbuffer", glFramebufferRenderbuffer, GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT,
                 GL_RENDERBUFFER, target.buffer);
    static constexpr GLenum kNone = GL_NONE;
    if (glDrawBuffers) ProfilerCall("GfxDrawBuffer", glDrawBuffers, 1, &kNone);
    ProfilerCall("GfxReadBuffer", glReadBuffer, GL_NONE);
}

void OcclusionHide(RenderLayer *layer, const Camera &camera, std::span<Object *const> occluders) {
    ProfilerZone zone("renderlayer_occlusion");
    static constexpr AttribBit kChanged = 1 | 2 | 4 | 32;
    if (!GfxPushAttribs(kChanged)) return;
    Holding modelview(&gfx->matrices[0].top(), camera.view_matrix);
    bind_target();
    GfxDisable("kScissorTest");
    GfxEnable("kDepthTest");
    GfxEnable("kDepthMask");
    GfxDepthFunc("kLess");
    GfxCullFace("kBack");
    GfxClear(2);
    for (Object *occluder : occluders) draw_occluder(occluder, camera.view_matrix);
    Asked asked;
    std::erase_if(layer->renderlist,
                  [&](const RenderItem &item) { return is_hidden(layer, item, camera, &asked); });
    bool is_fast = layer->occlusion_mask & fFastOcclusion && (GLEW_VERSION_4_3 || GLEW_ARB_ES3_compatibility);
    ask(asked, camera.view_matrix, is_fast ? GL_ANY_SAMPLES_PASSED_CONSERVATIVE : GL_ANY_SAMPLES_PASSED);
    GfxPopAttribs(kChanged);
}
