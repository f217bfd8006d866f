// What scenes cost beside the least that has to be done: a frame of 10,000 visible objects beside the OpenGL
// calls that it makes, loading a scene from its text beside the text itself, and picking beside a look at
// each object's box or at each of a mesh's triangles; a frame with an occluder beside one without; an object
// grid at rest beside a look at its cells.
#include "bench/turns.h"
#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_log.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/camera/tuvo_view.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/math/tuvo_hit.h"
#include "objs/mesh/tuvo_occluder.h"
#include "objs/mesh/tuvo_staticmesh.h"
#include "objs/mesh/tuvo_surface.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/scene/tuvo_objectgrid.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "objs/sensor/tuvo_sceneray.h"
#include "tests/window.h"
#include "tests/written.h"
#include "wrap/tuvo_modules.h"

#include <malloc.h>
#include <vector>

// Builds scenes in code and times the engine's work on them against the barest loop or list of
// calls for the same job, both handed to Turns. The shared materials and meshes are made once by
// start, which has to run before a Picture or a Row is built. Picture serves drawing, picking and
// loading; Row serves occlusion. In a Picture the camera is object 0 and mesh i is object i + 1,
// which other code here relies on. Neither struct frees its scene: the benchmark does.
static constexpr int kObjects = 10000, kKinds = 10;

static std::vector<Material *> materials;
static std::vector<Mesh *> meshes;

// Hands the name back so that the call can stand inside MaterialNew or MeshNew: as an argument it
// is evaluated first, and the asset is registered before the constructor function runs.
static const char *add_asset(const char *name, AssetType type) {
    LibAddAsset(name, type);
    return name;
}

static Material *make_material(const char *name, float shade) {
    Shader *shader = ShaderNew(nullptr, 1);
    StreamSetData(&shader->vertex_shader,
                  "uniform mat4 gfx_ModelViewProjectionMatrix; attribute vec3 POSITION;"
                  "void main() { gl_Position = gfx_ModelViewProjectionMatrix * vec4(POSITION, 1.0); }");
    StreamSetData(&shader->fragment_shader,
                  "uniform mediump vec4 tint; void main() { gl_FragColor = tint; }");
    Material *material = MaterialNew(add_asset(name, AssetType::kMaterial));
    MaterialSetShader(material, shader);
    // The result is written through at once, so the name has to be one that the material has after
    // its shader is set; it matches the uniform in the fragment shader.
    ListFind(material->variables, "tint")->_vec4 = {shade, shade, shade, 1};
    return material;
}

static Mesh *make_mesh(const char *name, std::span<const vec3> places, std::span<const uint32_t> elements) {
    Mesh *mesh = MeshNew(add_asset(name, AssetType::kMesh));
    Geometry *geometry = &mesh->geometry;
    GeometryAllocVertexArray(geometry, uint32_t(places.size()), false, false, false, 0, false, 0);
    // Positions are copied one by one into the array allocated above, and the later steps build on
    // them, so they are filled in before the vertex data and the bounds are made.
    for (size_t i = 0; i < places.size(); ++i) geometry->vertices[i].position = places[i];
    GeometryUpdateVertexConfig(geometry);
    GeometryBuildVertexData(geometry);
    GeometryCalculateLocalBounds(geometry);
    GeometryAllocPrimitives(geometry, 1, uint32_t(elements.size()));
    GeometrySetPrimitive(geometry, 0, "all", GL_TRIANGLES, uint32_t(elements.size()));
    geometry_set_elements(&geometry->lods[0], elements);
    return mesh;
}

// Each call makes a mesh of its own from the same tiny triangle. In Frame's viewport of 8 pixels,
// two units of clip space wide, a side of 0.01 covers 0.04 of a pixel, so the time goes into the
// calls and not into filling.
static Mesh *make_mesh(const char *name) {
    static constexpr vec3 kCorners[] = {{}, {0.01f, 0, 0}, {0, 0.01f, 0}};
    static constexpr uint32_t kElements[] = {0, 1, 2};
    return make_mesh(name, kCorners, kElements);
}

static void start() {
    // The loop below fills meshes, so every later call returns here and the benchmarks can run in
    // any order.
    if (!meshes.empty()) return;
    OpenWindow();
    LogInit();
    GfxInit();
    LibInit();
    LvmInit(ScriptModules());
    for (char digit = '0'; digit < '0' + kKinds; ++digit) {
        const char name[] = {'x', digit, '\0'};
        // Shades run from 0 for x0 to 0.9 for x9. A material and a mesh share each name and differ
        // in asset type.
        materials.push_back(make_material(name, float(digit - '0') / kKinds));
        meshes.push_back(make_mesh(name));
    }
}

struct Picture {
    Scene *scene = SceneNew(nullptr);
    Camera *camera;
    int run; // objects in a row with the same material and mesh

    // The scene's default initializer has run by now, so add can use it. The camera has to be
    // added first to get index 0.
    explicit Picture(int run) : run(run) {
        RenderLayer *layer = SceneAddRenderLayer(scene, "main", 1);
        scene->renderlayer_mask = 1;
        camera = ObjectGetData<Camera>(add("camera", ObjectType::kCamera));
        camera->object->data.subkind = kProjection;
        camera->projection_matrix = mat4_identity();
        layer->camera = camera;
        for (int i = 0; i < kObjects; ++i) {
            StaticMesh *mesh = ObjectGetData<StaticMesh>(add("mesh", ObjectType::kStaticMesh));
            mesh->object->renderlayer_mask = 1;
            StaticMeshAddLOD(mesh);
            // Meshes change after each run, materials after ten runs. With a run of 100, object
            // 1,234 is in run 12 and gets mesh 2 and material 1; with a run of 1 it gets mesh 4
            // and material 3. list_calls repeats these formulas and has to change with them.
            StaticMeshSetMesh(mesh, 0, meshes[size_t(i / run % kKinds)]);
            StaticMeshSetMaterial(mesh, 0, 1, 0, materials[size_t(i / run / kKinds % kKinds)]);
        }
    }
    Object *add(const char *name, ObjectType type) {
        Object *object = SceneAddObject(scene, name, type, 0);
        object->flags |= kObjectVisible;
        // The count already includes the new object, so the objects stand 0.00005 apart on the x
        // axis, up to about 0.5.
        float place = float(scene->objects.count) / kObjects;
        ObjectSetBasis(object, mat4_translate(mat4_identity(), place * 0.5f, 0, 0));
        return object;
    }

    void draw_with_the_engine() {
        SceneUpdate(scene);
        SceneUpdateBounds(scene);
        SceneDraw(scene);
        ViewEnd();
        // Leaves no pointer to this scene's camera behind, since the scene is freed before the
        // next benchmark.
        app_event.camera = nullptr;
    }

    // What the engine asks of OpenGL, and nothing else.
    struct Call {
        uint32_t program, vertex_array;
        int32_t place;
        mat4 matrix;
    };
    // Reads programs, vertex arrays and model matrices as the engine left them, so Frame draws
    // once before it asks for the list. The location is looked up here, outside the timed part.
    std::vector<Call> list_calls() const {
        std::vector<Call> calls;
        for (int i = 0; i < kObjects; ++i) {
            const Object *object = scene->objects[size_t(i) + 1];
            const Shader *shader = materials[size_t(i / run / kKinds % kKinds)]->shader;
            int32_t place = glGetUniformLocation(shader->program, "gfx_ModelViewProjectionMatrix");
            // The model matrix goes in as the whole product. The projection is the identity, and
            // the upload costs the same whatever the values are.
            calls.push_back({shader->program, meshes[size_t(i / run % kKinds)]->vertex_arrays[0], place,
                             object->model_matrix});
        }
        return calls;
    }
    // Binds only on a change, starting from 0, which is no program or vertex array of a mesh. A
    // run of 1 needs 10,000 vertex array binds and 1,000 program changes; a run of 100 needs 100
    // and 10. Both bindings are put back at the end, so that the engine's next frame does not
    // start from the last mesh.
    static void draw_plainly(const std::vector<Call> &calls) {
        uint32_t program = 0, vertex_array = 0;
        for (const Call &call : calls) {
            if (program != call.program) glUseProgram(program = call.program);
            if (vertex_array != call.vertex_array) glBindVertexArray(vertex_array = call.vertex_array);
            glUniformMatrix4fv(call.place, 1, GL_FALSE, &call.matrix.r0.x);
            glDrawElements(GL_TRIANGLES, 3, GL_UNSIGNED_SHORT, nullptr);
        }
        glBindVertexArray(gfx->default_vertex_array);
        glUseProgram(0);
    }
};

static void Frame(benchmark::State &state) {
    start();
    Picture picture(int(state.range(0)));
    picture.draw_with_the_engine();
    GfxViewport(0, 0, 8, 8);
    std::vector<Picture::Call> calls = picture.list_calls();
    // draw_plainly calls glUseProgram directly, past the engine. The third function sets program 0
    // through GfxUseProgram, so that the engine's side and OpenGL agree again.
    Turns(
        state,
        [&] {
            GfxFrameBegin();
            picture.draw_with_the_engine();
            GfxFrameEnd();
            // OpenGL may put work off; waiting on both sides counts the drawing in the turn that
            // asked for it.
            glFinish();
        },
        [&] {
            Picture::draw_plainly(calls);
            glFinish();
        },
        [] { GfxUseProgram(0); });
    SceneFree(picture.scene);
}
BENCHMARK(Frame)->Arg(1)->Arg(100)->UseManualTime();

// A cube with sides of 1, whose triangles are about 1,000 small ones, or two a side.
static Mesh *make_cube(const char *name, uint32_t steps) {
    // Each side has its own (steps + 1) squared points, so corners are not shared between sides.
    // With 9 steps that makes 600 points and 6 * 81 * 2 = 972 triangles, with 1 step 12 triangles.
    std::vector<vec3> places;
    std::vector<uint32_t> elements;
    for (int side = 0; side < 6; ++side) {
        for (uint32_t i = 0; i <= steps; ++i) {
            for (uint32_t j = 0; j <= steps; ++j) {
                float u = float(i) / float(steps) - 0.5f, v = float(j) / float(steps) - 0.5f;
                float w = side % 2 ? 0.5f : -0.5f;
                // Swapping u and v turns the winding around. On side 1 the triangles run from x to
                // y and face +z; on side 0, at z = -0.5, they run from y to x and face -z.
                if (side % 2 == 0) std::swap(u, v); // the fronts lie outside
                // The three layouts are cyclic shifts of one another, which keeps the winding the
                // same for all axes.
                places.push_back(side < 2 ? vec3{u, v, w} : side < 4 ? vec3{w, u, v} : vec3{v, w, u});
                uint32_t at = uint32_t(places.size()) - 1;
                // Points on the far edges close squares but start none; without this the indices
                // would run into the next row or side.
                if (i == steps || j == steps) continue;
                // The next i lies steps + 1 points further on, the next j one point. With 9 steps
                // the first square is 0, 10, 1 and 1, 10, 11.
                for (uint32_t corner : {0u, steps + 1, 1u, 1u, steps + 1, steps + 2})
                    elements.push_back(at + corner);
            }
        }
    }
    return make_mesh(name, places, elements);
}

// A hundred cubes in a row; the occluder stands before nine of ten.
struct Row {
    Scene *scene = SceneNew(nullptr);

    // A null wall leaves the row without an occluder and the layer's occlusion mask as it came.
    Row(Mesh *shown, Mesh *wall) {
        RenderLayer *layer = SceneAddRenderLayer(scene, "main", 1);
        scene->renderlayer_mask = 1;
        Camera *camera = ObjectGetData<Camera>(add(ObjectType::kCamera, {}, {1, 1, 1}));
        camera->object->data.subkind = kProjection;
        camera->projection_matrix = mat4_identity();
        layer->camera = camera;
        for (int i = 0; i < 100; ++i) {
            // Centres run from -0.9 to 0.9 in steps of 0.2 both ways. At a size of 0.15 the cubes
            // keep gaps of 0.05.
            vec3 place = {float(i % 10) * 0.2f - 0.9f, float(i / 10) * 0.2f - 0.9f, 0.5f};
            StaticMesh *mesh =
                ObjectGetData<StaticMesh>(add(ObjectType::kStaticMesh, place, {0.15f, 0.15f, 0.15f}));
            StaticMeshAddLOD(mesh);
            StaticMeshSetMesh(mesh, 0, shown);
            StaticMeshSetMaterial(mesh, 0, 1, 0, materials[0]);
        }
        if (!wall) return;
        layer->occlusion_mask = ObjectGetKind(ObjectType::kOccluder).mask | fFastOcclusion |
                                ObjectGetKind(ObjectType::kStaticMesh).mask;
        // The wall spans x from -1 to 0.8 and y from -2 to 2, at z -0.5 before the cubes at 0.5.
        // The ninth column ends at 0.775 and is hidden; the tenth begins at 0.825 and stays in
        // view.
        OccluderSetMesh(
            ObjectGetData<Occluder>(add(ObjectType::kOccluder, {-0.1f, 0, -0.5f}, {1.8f, 4, 0.1f})), wall);
    }
    Object *add(ObjectType type, vec3 place, vec3 size) {
        Object *object = SceneAddObject(scene, "object", type, 0);
        object->flags |= kObjectVisible;
        object->renderlayer_mask = 1;
        ObjectSetBasis(object, mat4_set_loc_rot_scl(place, {}, size));
        return object;
    }
    void draw() {
        GfxFrameBegin();
        GfxEnable("kDepthTest");
        GfxClear(3);
        SceneUpdate(scene);
        SceneDraw(scene);
        ViewEnd();
        app_event.camera = nullptr;
        GfxFrameEnd();
        glFinish();
    }
};

static void Occluded(benchmark::State &state) {
    start();
    // This holds for the whole process, so also for benchmarks that run later.
    mallopt(M_TRIM_THRESHOLD, 1 << 30); // the software renderer asks for the same memory in every frame
    ShaderInit();
    Mesh *shown = make_cube("shown", 9), *wall = make_cube("wall", 1);
    Row plain(shown, nullptr), occluded(shown, wall);
    GfxViewport(0, 0, 64, 64);
    for (int i = 0; i < 5; ++i) occluded.draw(); // until OpenGL has answered
    Turns(
        state, [&] { occluded.draw(); }, [&] { plain.draw(); });
    // The list is that of the occluded row's last draw and has to be read before its scene is
    // freed.
    state.counters["drawn"] = double(occluded.scene->renderlayers[0]->renderlist.size());
    SceneFree(plain.scene);
    SceneFree(occluded.scene);
    ShaderExit();
}
BENCHMARK(Occluded)->UseManualTime();

static void GridAtRest(benchmark::State &state) {
    start();
    Scene *scene = SceneNew(nullptr);
    ObjectGrid *grid = ObjectGroupAddGrid(SceneAddObjectGroup(scene, "group"));
    ObjectGridAllocObjectCell(grid, kPlates, 10, 100'000);
    // Fills rows of 317 cells; the last one, 99,999, lands at {144, 315}.
    for (uint32_t i = 0; i < 100'000; ++i)
        ObjectGridSetObjectCellData(grid, i, {int(i % 317), int(i / 317)}, {});
    ObjectGridSetViewer(grid, SceneAddObject(scene, "viewer", ObjectType::kEmpty, 0), kGlobe, 0, 0, 500);
    // The first update does the work of bringing the grid up to date. The viewer never moves
    // afterwards, so the timed updates find nothing new.
    ObjectGridUpdate(grid);
    Turns(
        state, [&] { benchmark::DoNotOptimize(ObjectGridUpdate(grid)); },
        [&] {
            uint32_t in_view = 0;
            // The sum forces one read of every cell, the least that a look at them all can cost.
            for (const ObjectCell &cell : grid->cells) in_view += cell.flags;
            benchmark::DoNotOptimize(in_view);
        });
    SceneFree(scene);
}
// Without a fixed count the library would keep raising the iterations to fill its minimum time.
BENCHMARK(GridAtRest)->Iterations(1000)->UseManualTime(); // each takes no time to speak of

static void PickObject(benchmark::State &state) {
    start();
    Picture picture(1);
    SceneUpdate(picture.scene);
    // From here on the name start means this point and hides the function, which is why the call
    // stands above. Boxes 0.01 wide and 0.00005 apart put about 200 of them across x = 0.25.
    const vec3 start = {0.25f, 0, 10}, end = {0.25f, 0, -10};
    Turns(
        state,
        [&] {
            benchmark::DoNotOptimize(ScenePick(picture.scene, picture.camera, picture.scene->renderlayers[0],
                                               start, end, -1, true));
        },
        [&] {
            for (const Object *object : picture.scene->objects)
                benchmark::DoNotOptimize(MathHitAABB(start, end, object->bounds.min, object->bounds.max));
        });
    SceneFree(picture.scene);
}
BENCHMARK(PickObject)->UseManualTime();

// Of a hilly field.
static void PickTriangle(benchmark::State &state) {
    static constexpr uint32_t kSide = 256;
    Geometry field;
    GeometryAllocVertexArray(&field, kSide * kSide, false, false, false, 0, false, 0);
    std::vector<uint32_t> elements;
    for (uint32_t i = 0; i < kSide * kSide; ++i) {
        uint32_t x = i % kSide, y = i / kSide;
        field.vertices[i].position = {float(x), float(y), float(x * y % 7)};
        // The last column and row start no square, which leaves 255 * 255 * 2 = 130,050 triangles.
        if (x + 1 < kSide && y + 1 < kSide)
            for (uint32_t corner : {i, i + 1, i + kSide, i + kSide, i + 1, i + kSide + 1})
                elements.push_back(corner);
    }
    GeometryUpdateVertexConfig(&field);
    GeometryBuildVertexData(&field);
    GeometryAllocPrimitives(&field, 1, uint32_t(elements.size()));
    GeometrySetPrimitive(&field, 0, "all", GL_TRIANGLES, uint32_t(elements.size()));
    geometry_set_elements(&field.lods[0], elements);

    const vec3 start = {100.3f, 100.4f, 50}, end = {120, 90, -50};
    const mat4 place = mat4_set_loc_rot_scl({1, 2, 3}, {1, 2, 3}, {1, 1, 1});
    Turns(
        state,
        [&] {
            // Stops the program on a miss, so that a ray that finds nothing is not timed as a
            // pick.
            if (!GeometryRaycast(&field, 0, place, start, end, true).hit) abort();
        },
        [&] {
            // Tests every triangle in the field's own space, without the matrix, and keeps no
            // nearest hit.
            for (size_t i = 0; i < elements.size(); i += 3)
                benchmark::DoNotOptimize(MathIntersectTriangleCull(
                    start, end - start, field.vertices[elements[i]].position,
                    field.vertices[elements[i + 1]].position, field.vertices[elements[i + 2]].position));
        });
}
BENCHMARK(PickTriangle)->UseManualTime();

static int nothing(lua_State *) { return 0; }
// Returns the first upvalue whatever the arguments are, so one function serves for both indexing
// and calling.
static int itself(lua_State *L) {
    lua_pushvalue(L, lua_upvalueindex(1));
    return 1;
}

// Runs the text with one stand-in for everything: whatever is asked of it, it gives itself.
static void run_against_a_stand_in(lua_State *L, std::string_view text) {
    luaL_loadbuffer(L, text.data(), text.size(), "scene");
    lua_newtable(L); // the environment
    lua_newtable(L);
    lua_newuserdata(L, 1);
    lua_newtable(L);
    // At each turn the userdata lies just below its metatable, at -2, and becomes the closure's
    // upvalue. A chain such as a.b(1).c thus yields the same userdata at every step.
    for (const char *event : {"__index", "__call"}) {
        lua_pushvalue(L, -2);
        lua_pushcclosure(L, itself, 1);
        lua_setfield(L, -2, event);
    }
    lua_pushcfunction(L, nothing);
    // Assignments to fields vanish. Only indexing, calling and assigning are covered; arithmetic
    // on the userdata would raise an error.
    lua_setfield(L, -2, "__newindex");
    lua_setmetatable(L, -2);
    lua_pushcclosure(L, itself, 1);
    // Unknown globals give the userdata too. Globals that the text sets are stored in the
    // environment itself and found there first.
    lua_setfield(L, -2, "__index");
    lua_setmetatable(L, -2);
    lua_setfenv(L, -2);
    // Takes the chunk off the stack, which is then as it was before.
    lua_call(L, 0, 0);
}

// Replaced after a load by a function without captures, so it lives outside Load.
static Scene *loaded;

static void Load(benchmark::State &state) {
    start();
    Picture picture(1);
    Asset asset;
    asset.type = AssetType::kScene;
    picture.scene->asset = &asset;
    int children = int(state.range(0));
    // With 0 children the loop does not run, so the remainder is never taken by 0. With 10, object
    // 37 is attached to object 30, while 30 itself stays at the top.
    for (int i = 0; children && i < kObjects; ++i) {
        Object *object = picture.scene->objects[size_t(i) + 1];
        if (i % children) ObjectAttach(object, picture.scene->objects[size_t(i / children * children) + 1]);
    }
    const std::string text = WrittenText(SceneWriteLua, picture.scene);
    // The asset lives on this function's stack and is not the scene's to keep, so the pointer is
    // taken out before the scene goes.
    picture.scene->asset = nullptr;
    SceneFree(picture.scene);

    loaded = SceneNew(nullptr);
    Turns(
        state,
        [&] {
            // Set for each load, because the scene is a new one every time.
            scene_additive_target = loaded;
            LvmRun(nullptr, text, "scene");
        },
        [&] { run_against_a_stand_in(lvm->state, text); },
        [] {
            // Expects the camera and 10,000 meshes from exactly one load, so a text that failed or
            // ran twice ends the program.
            if (loaded->objects.count != kObjects + 1) abort();
            SceneFree(loaded);
            loaded = SceneNew(nullptr);
            // Collects the garbage here, so that the next timed run does not pay for this one's.
            lua_gc(lvm->state, LUA_GCCOLLECT, 0);
        });
    state.counters["bytes"] = double(text.size());
    SceneFree(loaded);
}
BENCHMARK(Load)->Arg(0)->Arg(10)->UseManualTime();
