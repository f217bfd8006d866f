#include "objs/fracture/tuvo_fracture.h"
#include "tests/mesh_fixture.h"

// Meshes of boxes, from which fractures are made.
struct FractureCutTest : MeshTest {
    FractureCutTest() {
        run(R"(
            -- Each box is {x, y, z, half x, half y, half z}; a negative size turns it inside out.
            function boxes(name, list)
                local places, elements = {}, {}
                for _, b in ipairs(list) do
                    local first = #places / 3
                    for i = 0, 7 do
                        for axis = 0, 2 do
                            local side = math.floor(i / 2 ^ axis) % 2 * 2 - 1
                            places[#places + 1] = b[1 + axis] + side * b[4 + axis]
                        end
                    end
                    for _, corner in ipairs{0,2,1, 1,2,3, 4,5,6, 5,7,6, 0,1,4, 1,5,4, 2,6,3, 3,6,7, 0,4,2, 2,4,6,
                                            1,3,5, 3,7,5} do
                        elements[#elements + 1] = first + corner
                    end
                end
                return build(name, places, elements)
            end
            boxes('box@7', {{0, 0, 0, 1, 1, 1}})
            Lib:AddAsset('vase@8', Asset.AssetType.kFracture)
            fra = Fracture.New('vase')
            fra:SetMesh(Lib:GetMesh(7))
            set = fra.settings
            set.shell_scale = 1)");
    }

    static Fracture *fracture() { return LibGetFracture("8"); }

    // Six times the volume that the triangles enclose.
    static double volume_of(const FractureChunk &chunk) {
        const Geometry &geometry = chunk.mesh->geometry;
        double volume = 0;
        std::span elements = SideDataItems<uint32_t>(geometry.lods[0].elements);
        for (size_t i = 0; i < elements.size(); i += 3) {
            auto place = [&](size_t k) { return geometry_packed_position(geometry, elements[i + k]); };
            volume += double(VecDot(place(0), Vec3Cross(place(1), place(2))));
        }
        return volume / 6;
    }
    static std::vector<double> volumes() {
        std::vector<double> volumes;
        for (const ChunkUse &chunk : fracture()->chunks) volumes.push_back(volume_of(*chunk));
        std::sort(volumes.begin(), volumes.end());
        return volumes;
    }
    static double volume() {
        double sum = 0;
        for (double volume : volumes()) sum += volume;
        return sum;
    }
};

TEST_F(FractureCutTest, Planes) {
    EXPECT_EQ(run("fra.fracture_type = 2 result = fra:BuildSlices() .. ' ' .. fra:BuildChunks()"), "4 5");
    for (double v : volumes()) printf("%f ", v);
    printf("sum %f\n", volume());
    EXPECT_EQ(run("fra.fracture_type = 3 result = fra:BuildSlices() .. ' ' .. fra:BuildChunks()"), "4 4");
    for (double v : volumes()) printf("%f ", v);
    printf("sum %f\n", volume());
    EXPECT_EQ(run("fra.fracture_type = 1 result = fra:BuildSlices() .. ' ' .. fra:BuildChunks()"), "8 8");
    for (double v : volumes()) printf("%f ", v);
    printf("sum %f\n", volume());
}
