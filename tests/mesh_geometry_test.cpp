/*
 * Checks geometry data in memory, without a window: how vertices are laid out and packed, how
 * scripts replace the arrays, and what is derived from the triangles. Tests that go through Lua
 * compare the string that a script leaves in result. The others fill a Geometry in C++, partly
 * with make_corner and make_ball. Both helpers allocate vertices and primitives before filling
 * them, and derive the layout before they pack the vertices by it. The surface tests then read
 * normals and tangents from the unpacked vertices, the hull test reads side data.
 */
#include "tests/mesh_fixture.h"

#include "objs/mesh/tuvo_convexhull.h"
#include "objs/mesh/tuvo_surface.h"

using testing::ElementsAre;
using testing::HasSubstr;

// Each component takes four bytes, and an attribute starts where the one before it ends. The last
// case adds up to 12 + 8 + 4 + 12 + 8 + 8 + 16 + 16 = 84.
TEST(GeometryLayoutTest, FollowsTheSwitches) {
    const struct {
        // The tangents switch is a set of bits, one per texcoord layer. The 6 asks for the second
        // and third layer, but uv_layer = 1 leaves just the first, so no tangents are laid out. In
        // the last case the 2 gives tangents to the second layer alone.
        VertexSwitches switches;
        uint32_t stride;
        std::vector<std::array<uint32_t, 3>> attributes; // location, components, offset
    } cases[] = {
        {{}, 12, {{0, 3, 0}}},
        {{.weights = true}, 20, {{0, 3, 0}, {1, 2, 12}}},
        {{.uv_layer = 1, .tangents = 6}, 20, {{0, 3, 0}, {4, 2, 12}}},
        {{.weights = true,
          .point_sizes = true,
          .normals = true,
          .uv_layer = 2,
          .tangents = 2,
          .color_layer = 1},
         84,
         {{0, 3, 0}, {1, 2, 12}, {2, 1, 20}, {3, 3, 24}, {4, 2, 36}, {7, 2, 44}, {8, 4, 52}, {6, 4, 68}}},
    };
    for (const auto &expected : cases) {
        Geometry geometry;
        geometry.vertexconfig.switches = expected.switches;
        GeometryUpdateVertexConfig(&geometry);
        EXPECT_EQ(geometry.vertexconfig.stride, expected.stride);
        std::vector<std::array<uint32_t, 3>> attributes;
        for (VertexAttribute found : geometry.vertexconfig.attributes)
            attributes.push_back({found.location, found.components, found.offset});
        EXPECT_EQ(attributes, expected.attributes);
    }
}

TEST(GeometryLayoutTest, PackedVerticesComeBackWhole) {
    Geometry geometry;
    GeometryAllocVertexArray(&geometry, 3, true, true, true, 9, true, 9);
    GeometryUpdateVertexConfig(&geometry);
    // The 9s are cut to four layers: 36 bytes for place, weights, point size and normal, and 4 *
    // (8 + 16 + 16) for the texcoord, tangent and colour of each layer.
    ASSERT_EQ(geometry.vertexconfig.stride, 196u);
    float next = 0;
    for (Vertex &vertex : geometry.vertices) {
        for (size_t i = 0; i < sizeof(Vertex) / sizeof(float); ++i)
            reinterpret_cast<float *>(&vertex)[i] = ++next;
        for (VertexLayer &layer : vertex.layers) layer.bitangent = {}; // these aren't packed
    }
    std::vector<Vertex> before = geometry.vertices;
    ASSERT_TRUE(GeometryBuildVertexData(&geometry));
    geometry.vertexconfig.switches.normals = false; // counts once a layout is derived from it
    GeometryRestoreVertexArray(&geometry, false);
    EXPECT_EQ(memcmp(before.data(), geometry.vertices.data(), 3 * sizeof(Vertex)), 0);

    geometry.vertices[0].position = geometry.vertices[1].position = {7, 7, 7};
    // Vertex 0 was changed as well, but the range starts at 1, so its packed place stays the old
    // one.
    GeometryBuildVertexData(&geometry, 1, 2);
    EXPECT_EQ(geometry_packed_position(geometry, 0), before[0].position);
    EXPECT_EQ(geometry_packed_position(geometry, 1), (vec3{7, 7, 7}));
}

struct GeometryTest : MeshTest {};

TEST_F(GeometryTest, ScriptsBuildOne) {
    // The second half of the vertices differs only below the third decimal.
    EXPECT_EQ(run(R"(
        geo = build('a@7', {0,0,0, 2,0,0, 0,2,0, 0.0001,0,0, 2,0.0002,0, 0,2,0.0001}, {0,1,2, 3,4,5})
        local e = geo.element_array
        local same = e[1] == e[4] and e[2] == e[5] and e[3] == e[6]
        local b = geo.localbounds
        result = table.concat({#geo.vertex_array, tostring(same), geo.flags, geo:GetTriCount(0), b.radius, b.max.x}, ' '))"),
              "3 true 18 2 1 2");
    EXPECT_EQ(run(R"(
        geo = build('b@8', {1,2,3, 1,2,3, 1,2,3}, {0,1,2})
        result = #geo.vertex_array..table.concat(geo.element_array)..geo.localbounds.radius)"),
              "10000");
    EXPECT_EQ(run("result = Mesh.New(nil).geometry.vertex_array"), "nil"); // without an asset
}

TEST_F(GeometryTest, ArraysAreReplacedWholeOrNotAtAll) {
    run("geo = build('a@7', {0,0,0, 2,0,0, 0,2,0}, {0,1,2}) geo.flags = 0");
    std::string elements = run("result = table.concat(geo.element_array)");
    // Several rows begin with entries that are valid and would change something, such as two
    // vertices swapped ahead of the 5. Storing entry by entry would leave those behind. With three
    // vertices, 3 is the first index out of bounds.
    const std::pair<const char *, const char *> cases[] = {
        {"geo.vertex_array = {geo.vertex_array[1]}", "Source and destination count mismatch."},
        {"geo.vertex_array = {geo.vertex_array[2], geo.vertex_array[1], 5}",
         "(arg 1), expected 'Vertex *' got 'number'"},
        {"geo.element_array = {0, 1}", "Source and destination count mismatch."},
        {"geo.element_array = {1, 1, 'x'}", "Invalid source array value."},
        {"geo.element_array = {1, 1, 3}", "Element index out of bounds."},
        {"geo.element_array = {1, 1, -1}", "Element index out of bounds."},
        {"geo.weight_array = {1}", "(arg 1), expected 'Weight *' got 'number'"},
        {"geo.vertex_array = 5", "expected 'table' got 'number'"},
    };
    std::string places = "local t = {} for i = 0, 2 do t[i+1] = geo:GetVertexAt(i).position.x end "
                         "result = table.concat(t)..geo.flags";
    std::string before = run(places);
    for (auto [code, error] : cases) {
        EXPECT_THAT(run(std::string("result = raises(function() ") + code + " end)"), HasSubstr(error))
            << code;
        EXPECT_EQ(run("result = table.concat(geo.element_array)"), elements);
        EXPECT_EQ(run(places), before);
    }
}

// Somebody fills it with vertices first, and knows them by their numbers then.
TEST_F(GeometryTest, VerticesKeepTheirOrder) {
    // i % 6 gives the places 1 2 3 4 5 0 1. The seventh vertex merges with the first, and the
    // others stay in the order in which they came instead of being sorted.
    run(R"(geo = Mesh.New(nil).geometry
           geo:AllocVertexArray(7, false, false, false, 0, false, 0)
           local row = {}
           for i = 1, 7 do row[i] = geo:GetVertexAt(i-1) row[i].position = Vec3:Set(i % 6, 0, 0) end
           geo.vertex_array = row)");
    EXPECT_EQ(run("result = '' for i = 0, 5 do result = result..geo:GetVertexAt(i).position.x end"), "123450")
        << "the last one was like the first";
}

TEST_F(GeometryTest, VerticesAreViewsUntilTheyAreReplaced) {
    run("geo = build('a@7', {0,0,0, 2,0,0, 0,2,0}, {0,1,2})");
    // Entries of vertex_array refer to the geometry's own vertices, whereas GetVertexAt gives a
    // copy: the 5 arrives and the 6 doesn't. The fraction of -2.9 is cut off towards zero.
    EXPECT_EQ(run(R"(
        view, copy = geo.vertex_array[1], geo:GetVertexAt(0)
        view.texcoord1.x, copy.texcoord1.x = 5, 6
        view.weight_count = -2.9
        result = geo:GetVertexAt(0).texcoord1.x..geo:GetVertexAt(0).weight_count)"),
              "5-2");
    EXPECT_THAT(run("geo:Clear() result = raises(function() return view.weight_count end)"),
                HasSubstr("got 'nil'"));
}

TEST_F(GeometryTest, WeightsSwitchOffWhenAVertexHasNone) {
    // Of two weights, number 1 is the last. A vertex whose one weight starts at 2 points past the
    // end and counts as having none, so storing the array turns the switch off.
    const std::pair<const char *, const char *> cases[] = {{"1", "true"}, {"2", "false"}};
    for (auto [index, on] : cases) {
        EXPECT_EQ(run(std::string(R"(
            Lib:AddAsset('a', Asset.AssetType.kMesh)
            local geo = Mesh.New('a').geometry
            geo:AllocVertexArray(1, true, false, false, 0, false, 0)
            geo:AllocWeights(2)
            local vertices = geo.vertex_array
            vertices[1].weight_count = 1
            vertices[1].weight_index = )") +
                      index + " geo.vertex_array = vertices result = geo.vertexconfig.weights"),
                  on);
    }
}

TEST_F(GeometryTest, PrimitivesKeepWithinTheElements) {
    // A count of zero elements is refused, and so is allocating a second time. Primitive 1 starts
    // where primitive 0 ends, at 3, so of the six elements it can take 3 but not 4. The final 3
    // and 2 are that offset and the number of triangles.
    EXPECT_EQ(run(R"(
        geo = Mesh.New(nil).geometry
        local t = {geo:AllocPrimitives(2, 0), geo:AllocPrimitives(2, 6), geo:AllocPrimitives(2, 6),
                   geo:SetPrimitive(0, 'a', 4, 3), geo:SetPrimitive(1, 'b', 4, 4), geo:SetPrimitive(1, 'b', 4, 3),
                   geo:SetPrimitive(2, 'c', 4, 0)}
        for i, v in ipairs(t) do t[i] = tostring(v) end
        result = table.concat(t, ' ')..geo:GetPrimitive(1).indice_offset..geo:GetTriCount(0))"),
              "false true false true false true false32");
}

// Names are numbered like those of all siblings, except that several may have none.
TEST_F(GeometryTest, PrimitivesHaveNamesOfTheirOwn) {
    Geometry geometry;
    GeometryAllocPrimitives(&geometry, 3, 3);
    // The rows build on each other. The primitive's current name counts as taken even for itself,
    // so asking for Cube.001 twice gives Cube0 without the old number, while 123, which has no
    // dot, gets a 0 appended.
    const std::pair<const char *, const char *> cases[] = {
        {"Cube.001", "Cube.001"},
        {"Cube.001", "Cube0"},
        {"123", "123"},
        {"123", "1230"},
        {"", ""},
        {nullptr, ""},
    };
    for (auto [wanted, given] : cases) {
        EXPECT_TRUE(GeometryRenamePrimitive(&geometry, 1, wanted));
        EXPECT_EQ(geometry.primitive_names[1], given);
    }
    EXPECT_FALSE(GeometryRenamePrimitive(&geometry, 3, "x"));
}

// Two squares that share an edge at a right angle, without sharing vertices.
static Geometry make_corner() {
    // The floor lies at z = 0 and faces +z, the wall stands at x = 0 and faces +x. They meet along
    // the y axis, where vertices 0 and 3 have the same places as 4 and 5.
    Geometry geometry;
    GeometryAllocVertexArray(&geometry, 8, false, false, true, 1, false, 0);
    const vec3 places[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},
                           {0, 0, 0}, {0, 1, 0}, {0, 1, 1}, {0, 0, 1}};
    const vec2 corners[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    for (size_t i = 0; i < 8; ++i) {
        geometry.vertices[i].position = places[i];
        geometry.vertices[i].layers[0].texcoord = corners[i % 4];
    }
    GeometryAllocPrimitives(&geometry, 2, 12);
    geometry_set_elements(&geometry.lods[0], std::vector<uint32_t>{0, 1, 2, 0, 2, 3, 4, 5, 6, 4, 6, 7});
    GeometrySetPrimitive(&geometry, 0, "floor", 4, 6);
    GeometrySetPrimitive(&geometry, 1, "wall", 4, 6);
    GeometryUpdateVertexConfig(&geometry);
    GeometryBuildVertexData(&geometry);
    return geometry;
}

TEST(SurfaceTest, NormalsAndTangentsFollowTheTriangles) {
    Geometry geometry = make_corner();
    GeometryCalculateNormals(&geometry, true);
    EXPECT_NEAR(geometry.vertices[0].normal.z, 1, 0.01);
    EXPECT_NEAR(geometry.vertices[4].normal.x, 1, 0.01);
    GeometryCalculateTangents(&geometry, 0, true);
    vec4 tangent = geometry.vertices[0].layers[0].tangent; // against the texture's u
    EXPECT_NEAR(tangent.x, -1, 0.01);
    EXPECT_EQ(tangent.w, 1);
    EXPECT_EQ(geometry.vertexconfig.switches.tangents, 1);

    // Now vertices at the same place share a normal. On the common edge, +z and +x average to a
    // direction whose x is sqrt(0.5), while vertex 1 touches the floor alone and keeps +z.
    GeometryCalculateNormals(&geometry, false);
    EXPECT_NEAR(geometry.vertices[0].normal.x, std::sqrt(0.5), 0.01);
    EXPECT_EQ(geometry.vertices[0].normal, geometry.vertices[4].normal);
    EXPECT_NEAR(geometry.vertices[1].normal.z, 1, 0.01);
}

TEST(SurfaceTest, ARayMeetsTheNearestTriangle) {
    Geometry geometry = make_corner();
    mat4 high = mat4_translate(mat4_identity(), 0, 0, 10);
    const struct {
        vec3 start, end;
        bool cull;
        // Empty means no hit. Otherwise it names the primitive, 0 for the floor and 1 for the
        // wall, with the hit in the space that the matrix moves the geometry to, where the floor
        // lies at z = 10.
        std::string hit;
    } cases[] = {
        {{0.5, 0.2, 12}, {0.5, 0.2, 9}, true, "0 at z 10.00 normal z 1.00"},
        {{0.5, 0.2, 12}, {0.5, 0.2, 10.1}, true, ""}, // ends before it
        {{0.5, 0.2, 9}, {0.5, 0.2, 12}, true, ""},    // from below
        {{0.5, 0.2, 9}, {0.5, 0.2, 12}, false, "0 at z 10.00 normal z 1.00"},
        {{0.5, 0.2, 12}, {0.5, 0.2, 14}, false, ""}, // behind the start
        {{1, 0.2, 11},
         {-1, 0.2, 9.5},
         false,
         "1 at z 10.25 normal z 0.00"}, // then the floor's plane, outside
        {{0.5, 0.2, 12}, {0.5, 0.2, 12}, false, ""},
    };
    for (const auto &test : cases) {
        GeometryRay ray = GeometryRaycast(&geometry, 0, high, test.start, test.end, test.cull);
        char text[64] = "";
        if (ray.hit)
            snprintf(text, sizeof text, "%d at z %.2f normal z %.2f", ray.primitive_index, ray.hit_point.z,
                     ray.hit_normal.z);
        EXPECT_EQ(text, test.hit);
    }
    EXPECT_FALSE(GeometryRaycast(&geometry, 1, high, {0.5, 0.2, 12}, {0.5, 0.2, 9}, false).hit);
}

static Geometry make_ball(float radius) {
    // There are 17 circles of 32 vertices from pole to pole, with two triangles between each pair
    // of neighbours and the circle below. The circles at the poles shrink to about a point, so
    // half the triangles there have next to no area.
    static constexpr uint32_t kRings = 16, kSides = 32;
    Geometry ball;
    GeometryAllocVertexArray(&ball, (kRings + 1) * kSides, false, false, false, 0, false, 0);
    std::vector<uint32_t> elements;
    for (uint32_t i = 0; i < ball.vertices.size(); ++i) {
        float down = float(i / kSides) * 3.1415927f / kRings,
              around = float(i % kSides) * 6.2831853f / kSides;
        ball.vertices[i].position =
            vec3{std::sin(down) * std::cos(around), std::sin(down) * std::sin(around), std::cos(down)} *
            radius;
        uint32_t next = i % kSides == kSides - 1 ? i + 1 - kSides : i + 1;
        if (i / kSides == kRings) continue;
        for (uint32_t corner : {i, i + kSides, next, next, i + kSides, next + kSides})
            elements.push_back(corner);
    }
    GeometryAllocPrimitives(&ball, 1, uint32_t(elements.size()));
    GeometrySetPrimitive(&ball, 0, "ball", 4, uint32_t(elements.size()));
    geometry_set_elements(&ball.lods[0], elements);
    GeometryUpdateVertexConfig(&ball);
    GeometryBuildVertexData(&ball);
    return ball;
}

// Aimed at where triangles meet, on balls from a millimetre to two kilometres wide.
TEST(SurfaceTest, NoRayPassesThroughABall) {
    for (auto [radius, away] : {std::pair(0.0005f, 0.0f), {0.04f, 0.0f}, {0.04f, 1000.0f}, {1000.0f, 1e5f}}) {
        Geometry ball = make_ball(radius);
        mat4 place = mat4_set_loc_rot_scl({away, -away, 0}, {10, 20, 30}, {1, 1, 1});
        vec3 start = Vec3MulMat4({radius * 2, radius * 3, radius * 4}, place);
        std::span elements = geometry_elements(ball.lods[0], ball.vertices.size());
        int aimed = 0, missed = 0;
        // Neighbours in the element list are either one and the same vertex or the two ends of an
        // edge, also from one triangle to the next. Aiming at them and at their middle thus hits
        // corners and edges, where a gap would be.
        for (size_t i = 0; i + 1 < elements.size(); ++i) {
            vec3 a = ball.vertices[elements[i]].position, b = ball.vertices[elements[i + 1]].position;
            for (vec3 target : {a, VecMid(a, b)}) {
                // Seen from radius * (2, 3, 4), a place on the ball is visible if this product
                // exceeds radius. Asking for twice that keeps away from the rim.
                if (VecDot(target, {2, 3, 4}) < 2 * radius) continue; // on the far side or at the rim
                target = Vec3MulMat4(target, place);
                GeometryRay ray = GeometryRaycast(&ball, 0, place, start, target + (target - start), true);
                ++aimed;
                // The second term allows for float rounding far from the origin: radius 0.04 at
                // 1000 gives 0.0004 + 0.001.
                missed += !ray.hit || VecDistance(ray.hit_point, target) > radius * 0.01f + away * 1e-6f;
            }
        }
        EXPECT_GT(aimed, 1000);
        EXPECT_EQ(missed, 0) << radius << " at " << away;
    }
}

TEST(SurfaceTest, ARayAlongAWallDoesNotMeetIt) {
    Geometry geometry = make_corner();
    mat4 place = mat4_set_loc_rot_scl({1, 2, 3}, {10, 20, 30}, {1, 1, 1});
    for (int i = 0; i < 100; ++i) {
        float far = float(i) / 100;
        // Both ends lie in the floor's plane, and the turned place adds rounding to them, so they
        // may come out slightly above or below it. Their x stays between 0.1 and 0.9, clear of the
        // wall.
        vec3 start = Vec3MulMat4({0.1f, far, 0}, place), end = Vec3MulMat4({0.9f, 1 - far, 0}, place);
        EXPECT_FALSE(GeometryRaycast(&geometry, 0, place, start, end, false).hit);
    }
}

TEST(ConvexHullTest, APlaceIsOnePoint) {
    Geometry geometry = make_corner();
    SideData *edges = GeometryBuildTriangleEdges(&geometry);
    ASSERT_NE(edges, nullptr);
    // Eight vertices have six places, since the wall repeats two of the floor's. The indices are
    // still eight, four for each primitive.
    EXPECT_EQ(SideDataItems<vec3>(geometry.convex_hull.points).size(), 6u);
    EXPECT_EQ(SideDataItems<uint32_t>(geometry.convex_hull.indices).size(), 8u);
    EXPECT_EQ(SideDataItems<uint32_t>(*edges).size(), 9u * 2); // of four triangles that share three
    std::span numbers = SideDataItems<uint16_t>(geometry.triangle_mesh.primitive_numbers);
    EXPECT_THAT(numbers, ElementsAre(1, 1, 0, 0));

    GeometryTransformPivot(&geometry, mat4_translate(mat4_identity(), 0, 0, 5), false);
    GeometryUpdateConvexHull(&geometry, false);
    for (vec3 point : SideDataItems<vec3>(geometry.convex_hull.points)) EXPECT_GE(point.z, 5);
}

TEST(GeometryLODTest, ALargerThresholdPicksACoarserLevel) {
    Geometry geometry;
    geometry.lods.resize(3);
    for (int i = 0; i < 3; ++i) geometry.lods[size_t(i)].error = float(i);
    // An error times 0.3 has to stay within the threshold: at 0.4, level 1 with 0.3 passes and
    // level 2 with 0.6 doesn't.
    const std::pair<float, int> cases[] = {{0, 0}, {0.1f, 0}, {0.4f, 1}, {1, 2}};
    for (auto [threshold, lod] : cases)
        EXPECT_EQ(GeometrySelectLOD(geometry, 0.3f, threshold), lod) << threshold;
    EXPECT_EQ(GeometrySelectLOD(geometry, INFINITY, 1), 0);
    geometry.flags = fLocked;
    EXPECT_EQ(GeometrySelectLOD(geometry, 0.3f, 1), 0);
}
