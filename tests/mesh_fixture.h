// A project in which scripts build meshes:
//     build('name@7', {1,0,0, 0,1,0, 0,0,1}, {0,1,2})
// makes one of those places and elements, in one primitive, and gives its geometry.
#pragma once

#include "objs/mesh/tuvo_mesh.h"
#include "tests/lib_fixture.h"

struct MeshTest : LibTest {
    MeshTest() {
        open_project();
        run(R"(
            function build(name, places, elements)
                Lib:AddAsset(name, Asset.AssetType.kMesh)
                local geo = Mesh.New(name:match('[^@]+')).geometry
                geo:AllocVertexArray(#places/3, false, false, true, 1, false, 0)
                geo:AllocPrimitives(1, #elements)
                geo:SetPrimitive(0, 'all', 4, #elements)
                geo.element_array = elements
                local vertices = geo.vertex_array
                for i, vertex in ipairs(vertices) do
                    vertex.position = Vec3:Set(places[3*i-2], places[3*i-1], places[3*i])
                end
                geo.vertex_array = vertices
                return geo
            end
            function raises(f) return select(2, pcall(f)) end)");
    }

    static Mesh *mesh(const char *key) { return LibGetMesh(key); }
    // Lets go of the record, so that the next request loads it.
    static void unload(const char *key) { MeshFree(mesh(key)); }
};
