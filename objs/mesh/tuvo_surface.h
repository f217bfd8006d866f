// What follows from a geometry's triangles: normals, tangents, bounds and what a ray meets; and transforming
// it as a whole.
#pragma once

#include "objs/mesh/tuvo_geometry.h"

// The closest hit, in the world.
struct GeometryRay {
    bool hit = false;
    vec3 hit_point;
    vec3 hit_normal;
    int32_t primitive_index = 0;
};

// Both are computed from level 0 and its vertices. Vertices at one place share what they get, unless they are
// kept separate.
void GeometryCalculateNormals(Geometry *geometry, bool separate);
void GeometryCalculateTangents(Geometry *geometry, uint8_t layer, bool separate); // the layer is below 4

void GeometryCalculateLocalBounds(Geometry *geometry); // from the vertices, when they are in memory

// Transforms the vertices and computes everything else anew.
void GeometryApplyTransform(Geometry *geometry, const mat4 &matrix);
// Moves the packed vertices alone, or both.
void GeometryTransformPivot(Geometry *geometry, const mat4 &matrix, bool also_vertices);

// Takes as many vertices as there are, makes one of those that are equal, and packs and measures the rest.
void GeometryReplaceVertices(Geometry *geometry, std::span<const Vertex> vertices);

// What the segment meets first of a level that the matrix places in the world. Culling leaves out triangles
// seen from behind; the fronts of what is drawn mirrored are its backs. The vertices are the geometry's own,
// or deformed as they are now.
GeometryRay GeometryRaycast(Geometry *geometry, uint8_t lod, const mat4 &matrix, vec3 start, vec3 end,
                            bool cull, bool mirrored = false, bool deformed = false);
