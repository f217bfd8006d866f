/*
 * Cuts boxes with planes, chips, shapes and cells, and checks the pieces by their number, volume
 * and closedness. Scripts set up the fracture "vase" and call BuildSlices, which makes the
 * cutters, and then BuildChunks, which cuts the shell with them. The C++ side reads the result
 * from the same fracture through fracture(). The Lua globals fra and set live through a whole
 * test, so later steps build on the settings of earlier ones. Volumes can be worked out by hand,
 * as the shell is mostly a box of 2 * 2 * 2 = 8.
 */
#include "objs/fracture/tuvo_fracture.h"
#include "tests/gfx.h"
#include "tests/mesh_fixture.h"

#include <map>

// Meshes of boxes, from which fractures are made.
struct FractureCutTest : MeshTest {
    FractureCutTest() {
        // Bit 0, 1 and 2 of a corner's number choose its side along x, y and z, so corner 5 lies
        // at +x, -y, +z. The triangles rely on this order. The shell scale is set to 1 so that the
        // volumes come out as those of the box itself.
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
    // Builds slices and chunks with these settings, and gives how many or why not.
    static std::string cut(const std::string &settings) {
        // Gives both counts, as in "4 5" for four slices and five chunks. A negative number in
        // place of a count is the reason for a failure.
        return run(settings + " result = fra:BuildSlices() .. ' ' .. fra:BuildChunks()");
    }

    // Of the chunk in the shell's space.
    static std::vector<std::array<vec3, 3>> triangles_of(const FractureChunk &chunk, int primitive = -1) {
        const Geometry &geometry = chunk.mesh->geometry;
        // Without a primitive these are the elements of the whole first level of detail; with one,
        // only its own range of them.
        std::span elements = SideDataItems<uint32_t>(geometry.lods[0].elements);
        if (primitive >= 0) {
            PrimitiveData part = GeometryGetPrimitive(&geometry, uint16_t(primitive));
            elements = elements.subspan(part.indice_offset, part.indice_count);
        }
        std::vector<std::array<vec3, 3>> triangles;
        for (size_t i = 0; i < elements.size(); i += 3) {
            triangles.emplace_back();
            for (size_t k = 0; k < 3; ++k)
                triangles.back()[k] =
                    Vec3MulMat4(geometry_packed_position(geometry, elements[i + k]), chunk.local_matrix);
        }
        return triangles;
    }
    // In a closed surface each edge is walked as often one way as the other. An edge counts +1
    // from its smaller end and -1 from its larger one, so the sums must be 0.
    static bool is_closed(const FractureChunk &chunk) {
        std::map<std::array<long, 6>, int> edges; // less those in the other direction
        for (const auto &triangle : triangles_of(chunk)) {
            for (size_t i = 0; i < 3; ++i) {
                // Corners are compared by place, in thousandths, since vertices at one place may
                // be split for their normals or texture coordinates.
                auto number = [](float place) { return std::lround(place * 1000); };
                vec3 a = triangle[i], b = triangle[(i + 1) % 3];
                std::array<long, 3> from = {number(a.x), number(a.y), number(a.z)},
                                    to = {number(b.x), number(b.y), number(b.z)};
                // Both ends fell on the same thousandth, so this edge has no direction to count.
                if (from == to) continue;
                bool is_turned = to < from;
                if (is_turned) std::swap(from, to);
                edges[{from[0], from[1], from[2], to[0], to[1], to[2]}] += is_turned ? -1 : 1;
            }
        }
        return std::ranges::all_of(edges, [](const auto &edge) { return edge.second == 0; });
    }
    // Of the chunks, from the smallest on.
    static std::vector<double> volumes() {
        // Adds the signed volumes of the tetrahedra between the origin and each triangle. For a
        // closed surface the sum doesn't depend on where the origin lies, and it is positive if
        // the triangles face outwards. That is why closedness is checked along the way. Sorting
        // frees the tests from the order of the chunks.
        std::vector<double> volumes;
        for (const ChunkUse &chunk : fracture()->chunks) {
            EXPECT_TRUE(is_closed(*chunk));
            double volume = 0;
            for (auto [a, b, c] : triangles_of(*chunk)) volume += double(VecDot(a, Vec3Cross(b, c))) / 6;
            volumes.push_back(volume);
        }
        std::ranges::sort(volumes);
        return volumes;
    }
    static auto are(std::vector<double> expected) {
        return testing::Pointwise(testing::DoubleNear(0.01), expected);
    }
};

TEST_F(FractureCutTest, PlanesLeaveWhatLiesBetweenThem) {
    EXPECT_EQ(cut("fra.fracture_type = 2"), "4 5"); // four along z
    // The planes lie at -0.6, -0.2, 0.2 and 0.6 and are about 0.002 thick. A piece between two of
    // them has 4 * (0.4 - 0.002) = 1.592, one at an end loses half as much and has 1.596.
    EXPECT_THAT(volumes(), are({1.592, 1.592, 1.592, 1.596, 1.596}));
    EXPECT_EQ(
        run("result = string.format('%.2f %.2f', set.planes:GetLocation(0).z, set.planes:GetLocation(3).z)"),
        "-0.60 0.60");

    // Both feet of a bridge stay, and so do the halves of each.
    run(R"(
        local outline = {0,0, 0.5,0, 0.5,1, 1,1, 1,0, 1.5,0, 1.5,1.5, 0,1.5}
        local cap, places, elements = {0,1,2, 0,2,7, 2,6,7, 2,3,6, 3,5,6, 3,4,5}, {}, {}
        for y = 0, 1 do
            for i = 1, 16, 2 do
                for _, axis in ipairs{outline[i], y, outline[i + 1]} do places[#places + 1] = axis end
            end
        end
        for i = 1, #cap, 3 do
            for _, corner in ipairs{cap[i], cap[i+1], cap[i+2], cap[i] + 8, cap[i+2] + 8, cap[i+1] + 8} do
                elements[#elements + 1] = corner
            end
        end
        for i = 0, 7 do
            local next = (i + 1) % 8
            for _, corner in ipairs{i, i + 8, next, next, i + 8, next + 8} do elements[#elements + 1] = corner end
        end
        build('bridge@9', places, elements)
        fra:SetMesh(Lib:GetMesh(9)))");
    // The bridge is 1.5 high, so two planes lie at thirds of it. Each foot is 0.5 * 1 * 1 and is
    // halved into 0.25 twice; the deck above has 1.5 * 1 * 0.5 = 0.75. Two planes would leave
    // three layers, but parts that don't touch become chunks of their own, which makes five.
    EXPECT_EQ(cut("set.planes.distribution = Vec3:Set(0, 0, 2)"), "2 5"); // at 0.5 and at 1
    EXPECT_THAT(volumes(), are({0.25, 0.25, 0.25, 0.25, 0.75}));
    // Once more at the same places.
    EXPECT_EQ(cut("set.planes.plane_spread = 2 set.planes.plane_count = 4 "
                  "for i = 0, 1 do set.planes:SetLocation(2 + i, set.planes:GetLocation(i)) end"),
              "4 5");
}

// A plane begins with a scale of 1.1, while this wall reaches 3 to each side, so the cut ends
// inside and separates nothing. At 3.1 it reaches past the wall. The slice isn't built anew for
// this: SetScale changes the built one.
TEST_F(FractureCutTest, PlanesThatEndWithinTheShellLeaveItWhole) {
    run("boxes('wall@9', {{0, 0, 0, 3, 1, 3}}) fra:SetMesh(Lib:GetMesh(9)) fra.fracture_type = 2");
    EXPECT_EQ(cut("set.planes.distribution = Vec3:Set(0, 1, 0)"), "1 1");
    EXPECT_THAT(log(), testing::HasSubstr("The fracture \"vase\" stays whole"));
    size_t length = log().size();
    EXPECT_EQ(run("set.planes:SetScale(0, Vec2:Set(3.1, 3.1)) result = fra:BuildChunks()"), "2");
    EXPECT_EQ(log().size(), length);
}

TEST_F(FractureCutTest, ChipsAndShapesCutAllThatIsThere) {
    EXPECT_EQ(cut("fra.fracture_type = 3"), "4 4"); // they fill the shell
    EXPECT_THAT(volumes(), are({2, 2, 2, 2}));
    EXPECT_EQ(cut("set.chips.distribution = Vec3:Set(2, 2, 0)"), "4 4");
    EXPECT_THAT(volumes(), are({2, 2, 2, 2}));
    cut("set.chips.noise = 0.1 set.chips.subdiv = 3");
    // Rough chips have no volumes that are easy to foretell, but neighbours share their borders,
    // so together they must still fill the 8 of the shell.
    double sum = 0;
    for (double volume : volumes()) sum += volume;
    EXPECT_NEAR(sum, 8, 0.02);

    // A shape that is the shell cuts nothing, one that isn't there neither.
    run("fra.fracture_type = 0 set.manual.shape_count = 3 set.manual:SetShape(0, 7) set.manual:SetShape(1, 99)");
    EXPECT_EQ(cut(""), "3 1");
    // Half the size in each direction gives a cube of volume 1 and leaves 7. The negative scale
    // turns the shape's triangles inside out, and the cut must come out the same.
    EXPECT_EQ(cut("set.manual:SetScale(0, Vec3:Set(-0.5, 0.5, 0.5))"), "3 2"); // mirrored
    EXPECT_THAT(volumes(), are({1, 7}));
}

TEST_F(FractureCutTest, CellsFillTheShell) {
    run("fra.fracture_type = 1 vor = set.voronoi vor.point_spread = 2 vor.point_count = 2");
    // The other point lies at the origin, so the border is halfway, at x = 0.25. That gives 0.75 *
    // 4 = 3 and 1.25 * 4 = 5.
    EXPECT_EQ(cut("vor:SetPoint(0, Vec3:Set(0.5, 0, 0))"), "2 2");
    EXPECT_THAT(volumes(), are({3, 5}));
    EXPECT_EQ(cut("vor.point_count = 3"), "3 3"); // the third lies where the second does
    // Two points at one place don't part each other, so both get the same cell of 5 and the chunks
    // overlap.
    EXPECT_THAT(volumes(), are({3, 5, 5}));
    // A lone point has no neighbour to be parted from, and nothing is built.
    EXPECT_EQ(cut("vor.point_count = 1"), "0 0");
    EXPECT_EQ(cut("vor.point_spread = 1 vor.point_count = 27 vor.shell_bounds = 6"), "27 27");
    EXPECT_THAT(volumes(), are(std::vector<double>(27, 8 / 27.0)));
    // 13 is the middle one of 3 * 3 * 3 cells, so it sits at the centre of the box.
    EXPECT_EQ(run("result = string.format('%.2f', Fracture.GetSlice(fra, 13).local_matrix.r3.x)"), "0.00");
}

TEST_F(FractureCutTest, ACoreHollowsTheShell) {
    run("boxes('core@10', {{0, 0, 0, 0.5, 0.5, 0.5}}) set.core_mesh = 10 fra.fracture_type = 0");
    EXPECT_EQ(cut(""), "1 1");
    // The core is a cube of side 1, and 8 - 1 = 7 remains.
    EXPECT_THAT(volumes(), are({7}));
    const FractureChunk &chunk = *fracture()->chunks[0];
    // The triangles of the shell keep their primitive, and those that a cut makes go into a
    // nameless one after it.
    EXPECT_EQ(chunk.mesh->geometry.primitive_names, (std::vector<std::string>{"all", ""}));
    EXPECT_EQ(triangles_of(chunk, 0).size(), 12u);
    EXPECT_EQ(triangles_of(chunk, 1).size(), 12u); // what faces the middle is the inside
    // Twice as large, the core is as big as the shell, and no chunk is left.
    EXPECT_EQ(
        cut("set.core_transform = Mat4:SetLocRotScl(Vec3:Set(0,0,0), Vec3:Set(0,0,0), Vec3:Set(2,2,2))"),
        "1 0");
    EXPECT_EQ(cut("set.core_mesh = 99"), "1 1"); // there is none
}

TEST_F(FractureCutTest, WhatIsOpenCutsNothing) {
    // The first triangle stands there twice and its neighbour 1,2,3 is missing, so the box has a
    // hole.
    run("boxes('open@11', {{0, 0, 0, 1, 1, 1}}).element_array = {0,2,1, 0,2,1, 4,5,6, 5,7,6, 0,1,4, 1,5,4, 2,6,3,"
        " 3,6,7, 0,4,2, 2,4,6, 1,3,5, 3,7,5}");
    EXPECT_EQ(cut("fra.fracture_type = 2"), "4 5");
    uint32_t revision = fracture()->revision;
    // A core that is open ends the build early: the five chunks of the last build stay.
    EXPECT_EQ(run("set.core_mesh = 11 result = fra:BuildChunks()"), "-2");
    EXPECT_EQ(fracture()->chunks.size(), 5u);
    EXPECT_EQ(fracture()->revision, revision + 1);
    run("set.core_mesh = 0 geo = Fracture.GetSlice(fra, 1).geometry");
    // The slice becomes a single triangle, which encloses nothing. This time the old chunks are
    // gone after the failure, unlike with the open core.
    EXPECT_EQ(run("Geometry.SetTriangleMeshData(geo, string.char(0,0,0,0,1,0,0,0,2,0,0,0), 12, 'AB', 2)"
                  " result = fra:BuildChunks()"),
              "-5");
    EXPECT_TRUE(fracture()->chunks.empty());
    EXPECT_EQ(run("fra:SetMesh(Lib:GetMesh(11)) result = fra:BuildChunks()"), "-1");
    EXPECT_EQ(run("fra:SetMesh(nil) result = fra:BuildChunks() .. fra:BuildSlices()"), "-1-1");
}

TEST_F(FractureCutTest, PiecesKeepTheLookOfTheShell) {
    // The texture coordinates are made equal to x and z. Wherever a cut adds a point on the
    // surface, its interpolated coordinates must then match its place, which the loop below can
    // check without knowing the triangles.
    run(R"(
        geo = Lib:GetMesh(7).geometry
        local vertices = geo.vertex_array
        for _, vertex in ipairs(vertices) do
            vertex.texcoord0 = Vec2:Set(vertex.position.x, vertex.position.z)
            vertex.normal = vertex.position
        end
        geo.vertex_array = vertices
        fra.fracture_type = 2 set.planes.distribution = Vec3:Set(0, 0, 1))");
    EXPECT_EQ(cut(""), "1 2");
    for (const ChunkUse &chunk : fracture()->chunks) {
        Geometry *geometry = &chunk->mesh->geometry;
        // The chunks hold their vertices packed, so they are unpacked before the loop reads them
        // by element.
        GeometryRestoreVertexArray(geometry, false);
        std::span elements = SideDataItems<uint32_t>(geometry->lods[0].elements);
        PrimitiveData shell = GeometryGetPrimitive(geometry, 0);
        // The one plane lies at z = 0. The upper piece is cut on its underside, so its new faces
        // look down, and the other way round for the lower one.
        float side = chunk->local_matrix.r3.z > 0 ? 1 : -1;
        for (size_t i = 0; i < elements.size(); ++i) {
            const Vertex &vertex = geometry->vertices[elements[i]];
            vec3 place = Vec3MulMat4(vertex.position, chunk->local_matrix);
            // The elements of the shell's primitive come first, and those of the cut follow.
            if (i < shell.indice_count) {
                EXPECT_NEAR(vertex.layers[0].texcoord.x, place.x, 0.002);
                EXPECT_NEAR(vertex.layers[0].texcoord.y, place.z, 0.002);
            } else { // the cut looks towards the other piece
                EXPECT_EQ(vertex.normal, (vec3{0, 0, -side}));
            }
        }
        EXPECT_EQ(chunk->options, fDestructable);
    }
}

TEST_F(FractureCutTest, CuttersAreDividedAndRoughened) {
    run("fra.fracture_type = 2 planes = set.planes planes.plane_spread = 2");
    auto count_points = [] {
        run("fra:BuildSlices()");
        return SideDataItems<vec3>(fracture()->slices[0]->geometry.convex_hull.points).size();
    };
    run("planes.subdiv = 0 planes.plane_count = 1");
    // An undivided cutter is a thin box, with 8 corners.
    EXPECT_EQ(count_points(), 8u);
    run("planes:SetParam(0, Vec2:Set(0.5, 1))");
    // The parameters of an entry are its noise and its subdivisions. Divided once, the box has 8
    // corners, 12 middles of edges and 6 middles of faces, which makes 26.
    EXPECT_EQ(count_points(), 26u);
    std::map<std::pair<float, float>, float> heights;
    for (vec3 point : SideDataItems<vec3>(fracture()->slices[0]->geometry.convex_hull.points)) {
        // insert keeps the first height at a place, and further points there are compared with it.
        // Noise has to move both sides of the plane together, or the cutter would grow thick or
        // pass through itself.
        auto [below, is_new] = heights.insert({{point.x, point.y}, point.z});
        float thickness = is_new ? 0 : std::fabs(point.z - below->second);
        EXPECT_LT(thickness, 0.0021f); // as before
    }
    EXPECT_EQ(run("planes:SetParam(0, Vec2:Set(0, 30)) result = fra:BuildSlices()"), "-2");
    EXPECT_THAT(log(), testing::HasSubstr("Lower their number or their subdivisions."));
    // That would be 65534 + 1 planes, which is refused by number alone, without high subdivisions.
    EXPECT_EQ(
        run("planes.plane_spread = 1 planes.distribution = Vec3:Set(65534, 0, 1) result = fra:BuildSlices()"),
        "-2");
}

TEST_F(FractureCutTest, BuiltSlicesFollowTheirCutters) {
    run("fra.fracture_type = 2 fra:BuildSlices() planes = set.planes planes:SetLocation(0, Vec3:Set(1, 0, 0))"
        " planes:SetScale(0, Vec2:Set(2, 3)) planes:SetRotation(0, Vec3:Set(0, 0, 90))");
    mat4 matrix = fracture()->slices[0]->local_matrix;
    // Turned by 90 degrees about z, the x axis scaled by 2 points along y, and the y axis scaled
    // by 3 along -x.
    EXPECT_NEAR(matrix.r0.y, 2, 1e-5);
    EXPECT_NEAR(matrix.r1.x, -3, 1e-5);
    EXPECT_EQ(matrix.r2.z, 1);
    EXPECT_EQ(matrix.r3, (vec4{1, 0, 0, 1}));
    // There are four slices, so a selection of 9 is brought back to 4.
    EXPECT_EQ(run("set.selection_index = 9 fra:BuildSlices() result = set.selection_index"), "4");
    // Cleaning drops the entries set by hand, and 1.1 is the scale that a new plane begins with.
    EXPECT_EQ(run("fra:CleanSlices() result = string.format('%.1f', planes:GetScale(0).x)"), "1.1");
}

// The window is the first base, so it is set up before the meshes and goes after them.
struct FractureDrawTest : GfxWindow, FractureCutTest {};

TEST_F(FractureDrawTest, ChunksStayInMemoryOnceOpenGLHasThem) {
    cut("fra.fracture_type = 3");
    EXPECT_TRUE(AssetSave(fracture()->asset));
    // Frees the chunks that were just built, so that the next line has to read them from the saved
    // file.
    FractureFree(fracture());
    Mesh *chunk = FractureNeedChunks(fracture())[0]->mesh;
    MeshBindLOD(chunk, 0);
    EXPECT_TRUE(chunk->vertex_buffer);
    EXPECT_TRUE(chunk->geometry.packed.data && chunk->geometry.lods[0].elements.data);
}
