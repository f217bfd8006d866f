// A tree over a geometry's vertices, from which its coarser versions come. A node is a cluster of vertices,
// with one of them that stands for all when the cluster looks small; its children are the eighths of the
// cluster's box. Whoever draws less than everything cuts the tree where it is fine enough for him, and what
// remains are the triangles whose corners three different vertices stand for. The tree itself never changes.
#pragma once

#include "objs/lib/tuvo_sidedata.h"
#include "objs/math/tuvo_types.h"

#include <vector>

struct Geometry;

struct ReductionNode {
    vec3 center;
    float radius = 0;            // 0 for a leaf. Points may lie a quarter farther out
    vec3 cone_axis;              // the middle of the normals of its triangles,
    float cone_angle = 0;        // and how far they turn away from it
    uint32_t representative = 0; // the vertex that stands for the cluster
    uint32_t end = 0;            // the first node past the cluster
    uint32_t first_vertex = 0;   // in the tree's list; the cluster has those before the end's first
};

struct Reduction {
    SideData stored;                  // the tree as side files have it, while none does
    std::vector<ReductionNode> nodes; // depth first, and an empty one at the end; none without a tree
    std::vector<uint32_t> vertices;   // in the order of the nodes
    float scale = 0;                  // the mean radius of what lies right above the leaves
};

enum ReductionResult : int32_t { kReductionBuilt = 1, kReductionExists = -1, kReductionLacksNormals = -2 };

// A reduction tree, for GenerateLODs and for adaptive meshes. Gives 1, or -1 when there is one already, and
// -2 for a mesh without normals.
int GeometryBuildReductionData(Geometry *geometry);
void GeometryDestroyReductionData(Geometry *geometry,
                                  bool remove_file); // the file alone, or what is in memory

// Takes a tree as side files have it, for so many vertices. Gives what is wrong with it, or null.
const char *reduction_read(std::string_view stored, uint32_t vertex_count, Reduction *reduction);
float reduction_angle(float cosine); // well enough

// Makes sure of the tree, of the vertices that it is for and of the elements of level 0.
bool geometry_need_reduction(Geometry *geometry);
