// A scene, "scn", with a ground that walkers find their way on.
//     ground(x, y, z, width, depth)          a floor around a place, which is selected
//     box(x, y, z, width, depth, height)     a box that stands on a place, selected too
//     stand(mesh, place, scale)              any mesh, likewise
//     map = build()                          a map of all that is selected; its walker is 0.4 wide
//     way(x, y, x2, y2)                      the length of the way, or "none" when it doesn't get there
#pragma once

#include "objs/navigation/tuvo_map.h"
#include "objs/object/tuvo_scene.h"
#include "tests/mesh_fixture.h"

struct NavigationTest : MeshTest {
    NavigationTest() {
        run(R"(
            Lib:AddAsset('level@7', Asset.AssetType.kScene)
            scn = Scene.New('level')
            nav = scn:AddNavigation()
            nav.cell_size, nav.cell_height, nav.walkable_slope_angle = 0.2, 0.1, 45
            walker = nav:AddAbility('walk', 1)
            nav:SetDefaultAbility(walker)

            build('floor', {-0.5,-0.5,0, 0.5,-0.5,0, 0.5,0.5,0, -0.5,0.5,0}, {0,1,2, 0,2,3})
            local corners = {}
            for i = 0, 7 do
                for _, bit in ipairs{1, 2, 4} do corners[#corners + 1] = math.floor(i / bit) % 2 - (bit < 4 and 0.5 or 0) end
            end
            build('cube', corners, {0,2,3, 0,3,1, 4,5,7, 4,7,6, 0,1,5, 0,5,4, 2,6,7, 2,7,3, 0,4,6, 0,6,2, 1,3,7, 1,7,5})
            for _, name in ipairs{'floor', 'cube'} do
                local geometry = Lib:GetMesh(name).geometry
                geometry:CalculateLocalBounds()
                geometry:BuildVertexData()
            end
            function stand(mesh, location, scale)
                local shown = scn:AddStaticMesh(mesh)
                shown:AddLOD()
                shown:SetMesh(0, Lib:GetMesh(mesh))
                local object = shown.object
                object.location, object.scale = location, scale
                object.visible, object.selected = true, true
                object:Update(false, true)
                return object
            end
            function ground(x, y, z, width, depth)
                return stand('floor', Vec3:Set(x, y, z), Vec3:Set(width, depth, 1))
            end
            function box(x, y, z, width, depth, height)
                return stand('cube', Vec3:Set(x, y, z), Vec3:Set(width, depth, height))
            end

            function add_map(name)
                local map = nav:AddMap(name or 'map', -1)
                map.tile_size, map.walkable_height, map.walkable_radius, map.walkable_ledge_height = 20, 1.8, 0.2, 0.3
                map.max_simplification_error, map.flags = 1, 4 + 8 + 16 + 32
                return map
            end
            function build_map()
                nav:Build()
                map = add_map()
                map:Build()
                return map
            end

            function way3(from, to, mask)
                local path = map:GetPath(from, to, mask or 1, 512, Map.MapPathOption.kStandard, false)
                if path.point_count == 0 then return 'none' end
                local length = 0
                for i = 1, path.point_count - 1 do
                    length = length + Vec3:Distance(path:GetPoint(i - 1), path:GetPoint(i))
                end
                local last = path:GetPoint(path.point_count - 1)
                if math.abs(last.x - to.x) + math.abs(last.y - to.y) > 0.1 or math.abs(last.z - to.z) > 0.5 then return 'none' end
                return ('%.1f'):format(length)
            end
            function way(x, y, x2, y2, mask) return way3(Vec3:Set(x, y, 0), Vec3:Set(x2, y2, 0), mask) end)");
    }

    static Scene *scene() { return LibGetScene("level"); }
};
