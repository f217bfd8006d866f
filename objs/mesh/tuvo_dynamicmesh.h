// An object that shows a mesh in a shape of its own: drawn towards others, like a face with its expressions,
// or draped as a soft body lies. Nothing is computed while its morph targets and its points stay as they are.
#pragma once

#include "objs/base/tuvo_list.h"
#include "objs/mesh/tuvo_blend.h"
#include "objs/mesh/tuvo_deformedmesh.h"

struct MorphTarget;

// What a target contributes, all 0 when that is nothing.
struct MorphShare {
    uint32_t generation = 0; // of its mesh's data
    uint32_t options = 0;
    float weight = 0;

    bool operator==(const MorphShare &) const = default;
};

struct DynamicMesh : DeformedMesh {
    List<MorphTarget, uint16_t> morph_targets; // owned
    std::vector<MorphShare> blended;           // what each gave to the vertices as they are in the buffer
    LocalBounds localbounds;                   // of the blended vertices
    std::vector<DrapedPoint> draped;           // the points of the mesh's hull, in place of morph targets
    bool is_draped_anew = false;               // the buffer doesn't know them yet
    uint32_t revision = 0;                     // counts the meshes that were set; scripts may change it
};

DynamicMesh *DynamicMeshNew(Object *object);
void DynamicMeshFree(DynamicMesh *mesh);

void DynamicMeshSetMesh(DynamicMesh *mesh, Mesh *shown); // ends the morph targets of the mesh before
bool DynamicMeshUpdate(DynamicMesh *mesh);               // false when the mesh is shown as it is

MorphTarget *DynamicMeshAddMorphTarget(DynamicMesh *mesh, const char *text); // null when there is no room
bool DynamicMeshRemoveMorphTarget(DynamicMesh *mesh, MorphTarget *target);   // null removes all

void DynamicMeshWriteLua(const DynamicMesh *mesh, LuaText *text); // for the variable "msh"

// As the table of kinds asks for it.
void DynamicMeshUpdateBounds(DynamicMesh *mesh, Object *object);
ShownPart DynamicMeshGetPart(const DynamicMesh *mesh, int lod, size_t part);
void DynamicMeshBindPart(DynamicMesh *mesh, int lod, size_t part);
bool DynamicMeshDeform(DynamicMesh *mesh);
void DynamicMeshSetShape(DynamicMesh *mesh, const ObjectShape &shape);
