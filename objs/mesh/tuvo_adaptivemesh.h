// An object that shows a mesh as finely as the view asks for: in one of the mesh's levels of detail, or
// refined for the camera, where silhouettes and what is near get more triangles than the rest.
#pragma once

#include "objs/base/tuvo_run.h"
#include "objs/mesh/tuvo_deformedmesh.h"
#include "objs/mesh/tuvo_refinement.h"

enum AdaptationMethod : int32_t {
    kDefault,            // a level by the mesh's own lod_details
    kLevelOfDetails,     // by that of the settings
    kMicroDisplacements, // refined anew as the view changes
};

struct RenderingSettings {
    int32_t adaptation_method = kDefault;
    float lod_details = 0.005f;
    float lod_outline = 0.005f;
    float lod_proximity = 0; // in radii; nearer objects are drawn in full
    uint8_t fps = 10;        // most refinements in a second; 0 for any number
    double sync_time = kNoTime;
};

struct AdaptiveMesh : DeformedMesh {
    RenderingSettings rendering_settings;
    AdaptedMesh adapted;         // for the view before
    AdaptView view;              // that it was made for
    RefOf<Camera> camera;        // which that was,
    RefOf<Object> eye;           // and where it stood; null after a capture
    uint32_t element_buffer = 0; // beside the mesh's own vertices
};

AdaptiveMesh *AdaptiveMeshNew(Object *object);
void AdaptiveMeshFree(AdaptiveMesh *mesh);
void AdaptiveMeshSetMesh(AdaptiveMesh *mesh, Mesh *shown);
void AdaptiveMeshUpdate(AdaptiveMesh *mesh, const Camera &camera);
uint32_t AdaptiveMeshGetTriCount(const AdaptiveMesh &mesh);         // of what is refined
void AdaptiveMeshWriteLua(const AdaptiveMesh *mesh, LuaText *text); // for the variable "msh"

// As the table of kinds asks for it.
int AdaptiveMeshSelectLOD(const AdaptiveMesh *mesh, const Camera &camera);
ShownPart AdaptiveMeshGetPart(const AdaptiveMesh *mesh, int lod, size_t part);
void AdaptiveMeshBindPart(AdaptiveMesh *mesh, int lod, size_t part);
void AdaptiveMeshSetShape(AdaptiveMesh *mesh, const ObjectShape &shape);
