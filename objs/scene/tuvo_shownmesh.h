// What an object of a mesh kind shows: one mesh or several, at levels of detail. Drawing, picking and rays
// ask here, whatever the kind.
#pragma once

#include "objs/camera/tuvo_camera.h"
#include "objs/mesh/tuvo_staticmesh.h"

int ShownLODCount(const Object &object);
int ShownSelectLOD(const Object &object, const Camera &camera); // -1 when there is nothing to be seen

// One of the object's levels. There is none when lod is null.
struct ShownMesh {
    Mesh *mesh = nullptr;
    uint8_t index = 0; // of the mesh's own levels
    GeometryLOD *lod = nullptr;
};
ShownMesh ShownGetMesh(const Object &object, int lod);
Material *ShownGetMaterial(const Object &object, int lod, uint32_t key, size_t primitive);
