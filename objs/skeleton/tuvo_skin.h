// Bends the vertices of a mesh with bones.
#pragma once

#include "objs/mesh/tuvo_geometry.h"
#include "objs/object/tuvo_bone.h"

// Moves the packed vertices, which are still as the geometry's cache has them, and their normals and
// tangents. Gives the box around them; nothing when there are none, or none with weights.
std::optional<LocalBounds> SkinVertices(Geometry *geometry, const List<Bone, uint16_t> &bones);
