#include "objs/mesh/tuvo_adaptivemesh.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/camera/tuvo_view.h"
#include "objs/gfx/tuvo_gfx.h"

#include <cmath>

AdaptiveMesh *AdaptiveMeshNew(Object *object) {
    AdaptiveMesh *mesh = new AdaptiveMesh;
    mesh->object = object;
    return mesh;
}

void AdaptiveMeshFree(AdaptiveMesh *mesh) {
    AdaptiveMeshSetMesh(mesh, nullptr);
    RefFree(mesh);
}

// The mesh is shown as it is until it is refined again.
static void forget(AdaptiveMesh *mesh) {
    DeformedMeshRestore(mesh);
    if (mesh->element_buffer) GfxDeleteBuffers(1, &mesh->element_buffer);
    mesh->element_buffer = 0;
    mesh->adapted = {};
    mesh->view = {};
    mesh->camera = {};
}

void AdaptiveMeshSetMesh(AdaptiveMesh *mesh, Mesh *shown) {
    forget(mesh);
    DeformedMeshSetMesh(mesh, shown);
}

static bool is_far(const AdaptiveMesh &mesh) {
    const Bounds &bounds = mesh.object->bounds;
    return bounds.distance > mesh.rendering_settings.lod_proximity * bounds.radius;
}

static bool refines(const AdaptiveMesh &mesh) {
    return mesh.mesh && mesh.rendering_settings.adaptation_method == kMicroDisplacements;
}

// What isn't refined, for whatever reason, is drawn in full.
static bool is_refined(const AdaptiveMesh &mesh) {
    return refines(mesh) && !mesh.adapted.lod.primitives.empty() && !DeformedMeshIsOutdated(mesh) &&
           is_far(mesh);
}

static void upload(AdaptiveMesh *mesh) {
    if (!gfx) return;
    if (!mesh->element_buffer) mesh->element_buffer = GfxGenBuffer();
    // As vertices: elements would become those of the vertex array that is bound.
    GfxBindVertexArray(0);
    GfxBindBuffer(GL_ARRAY_BUFFER, mesh->element_buffer);
    GfxBufferData(GL_ARRAY_BUFFER, mesh->adapted.element_count * 4, mesh->adapted.elements.data(),
                  GL_DYNAMIC_DRAW);
}

// False when the mesh can't be refined, which is said once. A locked one keeps what it has.
static bool adapt(AdaptiveMesh *mesh, const AdaptView &view) {
    Geometry *geometry = &mesh->mesh->geometry;
    if (geometry->flags & fLocked) return false;
    bool has_tree = !geometry->reduction.nodes.empty();
    bool has_lost_it = !has_tree && !mesh->adapted.lod.primitives.empty();
    if (DeformedMeshIsOutdated(*mesh) || has_lost_it) {
        forget(mesh);
    } else if (!has_tree || view == mesh->view) {
        return false;
    }
    bool is_adapted = GeometryAdapt(geometry, view, &mesh->adapted);
    if (mesh->mesh) mesh->generation = GeometryGetGeneration(geometry);
    if (is_adapted) {
        mesh->view = view;
        return true;
    }
    if (mesh->mesh)
        LogPrint("\"%s\" is drawn in full: its mesh has no reduction tree. BuildReductionData() makes one.\n",
                 mesh->object->name);
    return false;
}

// What one camera needs has holes for another, and each face of a capture is another one.
static bool is_same_view(const AdaptiveMesh &mesh) {
    return app_view.eye && app_view.eye == mesh.eye && app_view.camera == mesh.camera;
}

void AdaptiveMeshUpdate(AdaptiveMesh *mesh, const Camera &camera) {
    if (!refines(*mesh) || !is_far(*mesh)) return;
    ProfilerZone zone("AdaptiveMeshUpdate");
    RenderingSettings *settings = &mesh->rendering_settings;
    bool is_due = AppIsDue(settings->fps, settings->sync_time);
    if (!is_due && is_same_view(*mesh) && !DeformedMeshIsOutdated(*mesh)) return;
    settings->sync_time = app_run.stats.app_time;
    mesh->camera = app_view.camera;
    mesh->eye = app_view.eye;
    AdaptView view = {mat4_mul(camera.view_matrix, mesh->object->model_matrix), camera.projection_matrix,
                      camera.clip_start, settings->lod_details, settings->lod_outline};
    RefHold hold; // side files may be read, which are scripts
    if (adapt(mesh, view) && mesh->mesh) upload(mesh);
}

uint32_t AdaptiveMeshGetTriCount(const AdaptiveMesh &mesh) {
    return refines(mesh) ? GeometryCountTriangles(mesh.adapted.lod) : 0;
}

void AdaptiveMeshWriteLua(const AdaptiveMesh *mesh, LuaText *text) {
    uint32_t uid = mesh->mesh.uid();
    if (!uid) return;
    ScriptSave(text, "msh.rendering_settings", &mesh->rendering_settings);
    LuaTextPrint(text, "msh:SetMesh(Lib:GetMesh(%u))\n", uid);
    DeformedMeshWriteMaterials(*mesh, text);
}

int AdaptiveMeshSelectLOD(const AdaptiveMesh *mesh, const Camera &camera) {
    if (refines(*mesh)) return 0;
    const RenderingSettings &settings = mesh->rendering_settings;
    if (settings.adaptation_method != kLevelOfDetails) return DeformedMeshSelectLOD(mesh, camera);
    return MeshSelectLOD(mesh->mesh, *mesh->object, camera, settings.lod_details);
}

ShownPart AdaptiveMeshGetPart(const AdaptiveMesh *mesh, int lod, size_t index) {
    ShownPart part = DeformedMeshGetPart(mesh, lod, index);
    if (part.geometry && is_refined(*mesh)) part.lod = &mesh->adapted.lod;
    return part;
}

void AdaptiveMeshBindPart(AdaptiveMesh *mesh, int lod, size_t part) {
    if (!is_refined(*mesh)) return DeformedMeshBindPart(mesh, lod, part);
    bool has_arrays = glGenVertexArrays;
    if (has_arrays) {
        bool is_made = !mesh->vertex_arrays.empty();
        if (!is_made) mesh->vertex_arrays = {GfxGenVertexArray()};
        GfxBindVertexArray(mesh->vertex_arrays[0]);
        if (is_made) return;
    }
    MeshSetLOD(mesh->mesh, 0, false, true, false);
    GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, mesh->element_buffer);
    const VertexConfig &config = mesh->mesh->geometry.vertexconfig;
    if (has_arrays) GfxApplyVertexLayout(config.stride, config.attributes);
}

void AdaptiveMeshSetShape(AdaptiveMesh *mesh, const ObjectShape &shape) {
    AdaptiveMeshSetMesh(mesh, shape.mesh);
    DeformedMeshTakeMaterials(mesh, *shape.materials);
}
