// What a segment meets first of a scene's objects: for clicks into the picture, for scripts, and for ray
// objects.
#pragma once

#include "objs/object/tuvo_scene.h"

struct Geometry;
struct PhysicMaterial;

// Where nothing was hit the fields are 0 and null; a pick gives -1 for the level and the part.
struct SceneRay {
    bool hit = false;
    vec3 hit_point, hit_normal;  // in the world
    int32_t primitive_index = 0; // -1 when bounds were hit, like the next two
    int32_t lod_index = 0;
    int32_t part_index = 0;
    RefOf<Object> object;
    RefOf<Geometry> geometry; // null when bounds were hit
    int32_t collider_index = 0;
    RefOf<PhysicMaterial> physicmaterial;
};

// Among what the layer draws, at the levels of detail that the camera sees.
SceneRay ScenePick(Scene *scene, const Camera *camera, const RenderLayer *layer, vec3 start, vec3 end,
                   int inclusion_mask, bool cull_face);

// Bounds alone, each with the object's own precision or all with one. Those that hold the start are hit where
// the segment leaves them.
SceneRay SceneRaycast(Scene *scene, int renderlayer_mask, vec3 start, vec3 end, int inclusion_mask);
SceneRay SceneRaycast2(Scene *scene, int renderlayer_mask, vec3 start, vec3 end, int inclusion_mask,
                       int precision);
// Meshes down to their triangles, at a level of detail that follows from the precision.
SceneRay SceneRaycast3(Scene *scene, int renderlayer_mask, vec3 start, vec3 end, int inclusion_mask,
                       int precision, bool cull_face, const char *filter);
