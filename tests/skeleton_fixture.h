// A skinned arm of two squares beside each other, which meet at its elbow:
//     limb('a', x, y, red)    one that is shown by an object
#pragma once

#include "objs/skeleton/tuvo_skeletalmesh.h"
#include "tests/scene_fixture.h"

struct SkeletonTest : SceneDrawTest {
    SkeletonTest() {
        run(R"(
            function at(x, y, z) return Mat4:Translate(Mat4:Identity(), x, y, z or 0) end
            Lib:AddAsset('arm@31', Asset.AssetType.kMesh)
            arm = Mesh.New('arm')
            local geo = arm.geometry
            geo:AllocVertexArray(8, true, false, true, 0, false, 0)
            geo:AllocWeights(8)
            for i, weight in ipairs(geo.weight_array) do
                weight.joint_index, weight.influence = i > 4 and 1 or 0, 1
            end
            geo:AllocPrimitives(1, 12)
            geo:SetPrimitive(0, 'all', 4, 12)
            geo.element_array = {0, 1, 2, 0, 2, 3, 4, 5, 6, 4, 6, 7}
            local vertices = geo.vertex_array
            for i, place in ipairs{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {1, -1}, {3, -1}, {3, 1}, {1, 1}} do
                vertices[i].position = Vec3:Set(place[1] / 4, place[2] / 4, 0)
                vertices[i].normal = Vec3:Set(0, 0, 1)
                vertices[i].weight_index, vertices[i].weight_count = i - 1, 1
            end
            geo.vertex_array = vertices
            geo:CalculateLocalBounds()

            Lib:AddAsset('bones@32', Asset.AssetType.kSkeleton)
            skl = Skeleton.New('bones')
            skl:AllocJoints(2)
            skl:SetJoint(0, 'shoulder', -1, at(0, 0))
            skl:SetJoint(1, 'elbow', 0, at(0, 0))
            skl:SetMesh(arm)
            function limb(name, x, y, mtl)
                local mesh = scn:AddSkeletalMesh(name)
                mesh:SetSkeleton(skl)
                return show(mesh, x, y, mtl)
            end
            -- turns a bone about Z, by quarters of a circle
            function bend(mesh, name, quarters)
                mesh:GetBone(name).rotation = Vec4:Set(0, 0, math.sin(quarters * math.pi / 4), math.cos(quarters * math.pi / 4))
            end)");
    }
    static void save(const char *name, AssetType type) {
        EXPECT_TRUE(AssetSave(LibFindAsset(name, type))) << name;
    }
    static void save_all() {
        save("level", AssetType::kScene);
        save("arm", AssetType::kMesh);
        save("square", AssetType::kMesh);
        save("bones", AssetType::kSkeleton);
        for (const char *name : {"red", "green"}) {
            save(name, AssetType::kMaterial);
            save(name, AssetType::kShader);
        }
    }
};
