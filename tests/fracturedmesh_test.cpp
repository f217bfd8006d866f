// A wall of 4 by 2 bricks, 1 wide and 0.8 high, which falls down the screen when it breaks. Its shell is red,
// the bricks are green inside, which is what they show to the front.
#include "objs/base/tuvo_run.h"
#include "objs/fracture/tuvo_fracturedmesh.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/physics/tuvo_world.h"
#include "objs/sensor/tuvo_sceneray.h"
#include "tests/bricks.h"
#include "tests/scene_fixture.h"
#include "tests/script.h"
#include "tests/written.h"

// Gives each test a wall and a physics world. Bricks are numbered row by row from the lower left,
// 0 to 3 below and 4 to 7 above, so brick 7 has its centre at (0.375, 0.2). The pictures from
// draw() are four rows of four letters from the top down, each half a unit in size, so the wall at
// the origin fills the middle four.
struct FracturedMeshTest : SceneDrawTest {
    FracturedMeshTest() {
        app_run.stats.app_time = 0;
        run(R"(
            Lib:AddAsset('shell@20', Asset.AssetType.kMesh)
            Mesh.New('shell')
            Lib:AddAsset('bricks@21', Asset.AssetType.kFracture)
            fra = Fracture.New('bricks')
            fra:SetMesh(Lib:GetMesh(20))
            function add_wall(name)
                local wall = scn:AddObject(name, Object.ObjectType.kFracturedMesh, 0)
                local mesh = wall.data.fracturedmesh
                mesh:SetFracture(fra)
                mesh.config.shard_collisionlayer_mask, mesh.config.shard_collisionlayer_filter = 1, 1
                mesh.config.shard_margin = 0.01
                mesh:SetCoreMaterial(1, green.asset.uid)
                show(mesh, 0, 0, red)
                return mesh
            end
            )");
        cut();
        run("wall = add_wall('wall@30')");
        WorldNew();
        ScriptPush(lvm->state, app_world);
        lua_setglobal(lvm->state, "wrl");
        run("App = {world = wrl}");
        run("wrl.gravity = Vec3:Set(0, -10, 0)");
    }
    ~FracturedMeshTest() override {
        // Counts down, so a removal can't shift an object that is still to come. The scene is
        // flushed while the world still exists, because the bricks have bodies in it.
        run("for i = scn.object_count - 1, 0, -1 do scn:RemoveObject(scn:GetObjectAt(i), false) end");
        SceneFlush(scene);
        WorldFree();
    }

    static Fracture *fracture() { return LibGetFracture("21"); }
    // Cuts the same fracture asset again, also for walls that already use it. The sizes are half
    // extents: 4 * 2 * 0.125 = 1 wide and 2 * 2 * 0.2 = 0.8 high.
    static void cut(int32_t options = fDestructable) {
        MakeBricks(fracture(), 4, 2, {0.125f, 0.2f, 0.125f}, options);
    }
    FracturedMesh *wall(const char *name = "wall") const {
        return ObjectGetData<FracturedMesh>(SceneGetObject(*scene, name));
    }
    static RigidBody *body(const Shard *shard) { return shard->physicobject->rigidbody; }
    // Each frame updates the scene first, which makes and glues the bricks, and then the world.
    // The SceneUpdate() after the loop brings the result of the last world update into the scene,
    // so step(1) updates the scene twice and the world once.
    void step(int frames = 1) {
        for (int i = 0; i < frames; ++i) {
            SceneUpdate(scene);
            app_run.stats.app_time += 1 / 60.0f;
            WorldUpdate(app_world);
        }
        SceneUpdate(scene);
    }
    // Sums the constraints that the bricks' bodies hold. A joint is in the list of one of its two
    // bodies, so it counts once: 6 between neighbours in a row, 4 between the rows and 6 across
    // corners make 16.
    int count_glue() const {
        int count = 0;
        for (const Shard *shard : wall()->shards) count += body(shard)->constraints.count;
        return count;
    }
    // A box that has a body, if it weighs something.
    Object *add_box(const char *name, vec3 place, float half, float mass) {
        Object *object = SceneAddObject(scene, name, ObjectType::kEmpty, 0);
        object->flags |= kObjectVisible;
        ObjectSetBasis(object, mat4_set_loc(mat4_identity(), place));
        ObjectUpdate(object, true);
        PhysicObject *physicobject = ObjectAddPhysics(object);
        physicobject->collisionlayer_mask = physicobject->collisionlayer_filter = 1;
        PhysicObjectAddCollider(physicobject, "box", kBox)->data.box.size = {half, half, half};
        if (mass) RigidBodySetMass(PhysicObjectAddRigidBody(physicobject), mass, 0.4f);
        PhysicObjectBuild(physicobject);
        WorldAddPhysicObject(app_world, physicobject);
        return object;
    }
};

TEST_F(FracturedMeshTest, AWallIsOneThingUntilABrickLeavesIt) {
    EXPECT_EQ(draw(), "..../.rr./.rr./....");
    ASSERT_EQ(wall()->shards.count, 8);
    EXPECT_EQ(count_glue(), 16); // corners count
    // Nothing supports the wall and gravity pulls, yet it rests until something wakes a brick.
    step(30);
    EXPECT_EQ(draw(), "..../.rr./.rr./....");
    EXPECT_FALSE(wall()->fractured);

    run("wall.object.location = Vec3:Set(0, 0.5, 0)");
    EXPECT_EQ(draw(), ".rr./.rr./..../....");
    EXPECT_NEAR(wall()->shards[7]->model_matrix.r3.y, 0.7f, 1e-5f);
    run("wall.object.location = Vec3:Set(0, 0, 0)");
    draw();

    // ClearShards() has the bricks glued anew with the low threshold. Even glue this weak holds
    // while they sleep.
    run("wall.config.shard_to_shard_breaking_threshold = 0.01 wall:ClearShards()");
    step(30);
    EXPECT_FALSE(wall()->fractured);
    run("wall:GetShardAt(7).physicobject.rigidbody:Activate(true)");
    step(2);
    EXPECT_TRUE(wall()->fractured);
    EXPECT_EQ(draw(), "..../.gg./.gg./....");
    // 17 frames of free fall are about 0.42, which takes the wall out of the second row of the
    // picture and into the last.
    step(15);
    EXPECT_EQ(draw(), "..../..../.gg./.gg.");
    EXPECT_LT(wall()->object->model_matrix.r3.y, -0.2f);
    EXPECT_LT(wall()->object->bounds.max.y, 0.2f);

    // Clearing makes the wall whole again and returns it to its location, which the fall hasn't
    // changed.
    EXPECT_EQ(run("result = wall:ClearShards()"), "true");
    EXPECT_EQ(draw(), "..../.rr./.rr./....");
}

TEST_F(FracturedMeshTest, AWholeWallTakesItsBricksAlong) {
    // A script that moves it and breaks it at once wants it to break where it is then.
    for (const char *code : {"move() wake()", "wake() move()", "move() grow() wake()"}) {
        run("wall:ClearShards() wall.object.location = Vec3:Set(0, 0, 0) wall.object.scale = Vec3:Set(1, 1, 1)");
        step(5);
        ASSERT_FALSE(wall()->fractured) << code;
        run(R"(
            function move() wall.object.location = Vec3:Set(5, 0, 0) end
            function grow() wall.object.scale = Vec3:Set(2, 2, 2) end
            function wake() wall:GetShardAt(0).physicobject.rigidbody:Activate(true) end)");
        run(code);
        // The script didn't let the scene update between its calls, so the bricks must catch up
        // with the new place and size here.
        step(3);
        EXPECT_TRUE(wall()->fractured) << code;
        // Only x is compared, because the wall falls meanwhile. Growing about its middle leaves
        // the centre at 5.
        EXPECT_NEAR(wall()->object->bounds.center.x, 5, 0.01f) << code;
        EXPECT_EQ(count_glue(), 16) << code;
    }
}

TEST_F(FracturedMeshTest, AWholeWallGoesAlongWithWhatItStandsOn) {
    run(R"(
        add_wall('top@31').object.location = Vec3:Set(0, 0.8, 0)
        function move()
            for uid = 30, 32 do
                local object = scn:GetObject(uid)
                local place = object.location
                object.location = Vec3:Set(place.x + 0.01, place.y + 0.01, 0)
            end
        end)");
    // The shelf's top is at -0.505 + 0.1 = -0.405, just below the wall's bottom at -0.4.
    Object *shelf = add_box("shelf@32", {0, -0.505f, 0}, 0.1f, 0);
    for (bool is_pushed : {false, true}) {
        if (is_pushed) RigidBodySetKinematic(PhysicObjectAddRigidBody(shelf->physicobject), true);
        PhysicObjectBuild(shelf->physicobject);
        for (int i = 0; i < 20; ++i) {
            run("move()");
            step();
        }
        EXPECT_FALSE(wall()->fractured || wall("top")->fractured) << is_pushed;
    }
    // A wall that never had support stays whole, as the first test shows, but losing it sets the
    // lower wall loose and the one on top with it.
    run("scn:GetObject(32).location = Vec3:Set(0, -5, 0)");
    step(20);
    EXPECT_TRUE(wall()->fractured && wall("top")->fractured);
}

TEST_F(FracturedMeshTest, ItsBricksFollowItsSize) {
    step();
    float mass = body(wall()->shards[0])->mass;
    // Mass goes with the square of the scale, not the cube: 2 gives 4 and 3 gives 9. Mirroring
    // changes nothing, and a wall of no size has neither mass nor glue. The last case restores the
    // size that the falling box below needs.
    struct {
        const char *scale;
        float factor;
    } cases[] = {{"2, 2, 2", 4}, {"-1, 1, 1", 1}, {"3, 3, 3", 9}, {"0, 0, 0", 0}, {"1, 1, 1", 1}};
    for (auto [scale, factor] : cases) {
        run(std::string("wall.object.scale = Vec3:Set(") + scale + ")");
        SceneUpdate(scene); // and they are glued at once, or a growing one would never be
        EXPECT_NEAR(body(wall()->shards[0])->mass, mass * factor, 1e-5f) << scale;
        EXPECT_EQ(count_glue(), factor ? 16 : 0) << scale;
        step(5);
        EXPECT_FALSE(wall()->fractured) << scale;
    }
    add_box("ball@31", {0.375f, 0.7f, 0}, 0.1f, 1);
    step(20);
    EXPECT_TRUE(wall()->fractured);
}

// The hulls of bricks have margins, with which they lie in each other.
TEST_F(FracturedMeshTest, BricksDontBurstApart) {
    run("wrl.gravity = Vec3:Set(0, 0, 0)");
    for (const char *glue :
         {"", "for k = 0, 7 do wall:GetShardAt(k).physicobject.rigidbody:RemoveConstraint(nil) end",
          "wall.config.shard_to_shard_constraint_type = 0 wall:ClearShards()"}) {
        run(std::string("wall.config.shard_margin = 0.04 wall:ClearShards()"));
        step();
        // Constraints can be removed only from bricks that exist, hence the step before. The last
        // case clears the bricks again, so another step makes them before they are woken.
        run(glue);
        step();
        run("for i = 0, 7 do wall:GetShardAt(i).physicobject.rigidbody:Activate(true) end");
        step(30);
        EXPECT_TRUE(wall()->fractured) << glue;
        EXPECT_NEAR(wall()->shards[7]->model_matrix.r3.y, 0.2f, 1e-3f) << glue;
        EXPECT_NEAR(wall()->shards[7]->model_matrix.r3.x, 0.375f, 1e-3f) << glue;
    }
}

TEST_F(FracturedMeshTest, GlueEndsWithEitherBody) {
    Object *core = add_box("core@31", {0.6f, -0.2f, 0}, 0.1f, 1); // beside the lowest brick on the right
    run("wall.config.core_object = 31 wall.config.shard_to_core_constraint_type = 5");
    step();
    const RigidBody *body = core->physicobject->rigidbody;
    // The box's left side is at 0.6 - 0.1 = 0.5, where brick 3 ends, so a single joint is
    // expected.
    EXPECT_EQ(RigidBodyGetNumConstraintLinks(body), 1);
    // The joint belongs to the brick. The core merely counts a link and has nothing of its own to
    // save.
    EXPECT_EQ(WrittenText(ObjectWriteTies, *core), "");
    run("wall:ClearShards()");
    EXPECT_EQ(RigidBodyGetNumConstraintLinks(body), 0);
    EXPECT_EQ(body->constraints.count, 0);
    float height = core->model_matrix.r3.y;
    step(30); // the new ones are glued to where it was
    EXPECT_EQ(RigidBodyGetNumConstraintLinks(body), 1);
    run("wall:SetFracture(nil)");
    step(30);
    EXPECT_LT(core->model_matrix.r3.y, height - 1);
}

TEST_F(FracturedMeshTest, WithoutAWorldTheBricksWaitForTheirGlue) {
    WorldFree();
    SceneUpdate(scene);
    ASSERT_EQ(wall()->shards.count, 8);
    EXPECT_EQ(count_glue(), 0);
    WorldNew();
    // Bricks made without a world are in none, so the new one gets them by hand before the scene
    // can glue them.
    for (const Shard *shard : wall()->shards) WorldAddPhysicObject(app_world, shard->physicobject);
    SceneUpdate(scene);
    EXPECT_EQ(count_glue(), 16); // corners count
}

// Bricks that mustn't break out weigh nothing, so they stand still. Once they may, a strike frees them.
TEST_F(FracturedMeshTest, AStrikeFreesWhatStandsStill) {
    cut(0);
    step();
    EXPECT_EQ(run("result = tostring(wall:GetShardAt(0):Activate()) .. wall:GetShardAt(0):Detach()"),
              "false-1");
    auto count_static = [&] {
        return std::count_if(wall()->shards.begin(), wall()->shards.end(),
                             [](const Shard *shard) { return PhysicObjectIsStatic(shard->physicobject); });
    };
    // Returns how many of the 8 bricks still stand after a box has dropped towards brick 7. They
    // are made static first and get their options only then, so it is the hit that frees them and
    // not the way they were made.
    auto strike = [&](const char *options) {
        cut(0);
        step();
        run(std::string("for i = 0, 7 do fra:SetChunkOptions(i, ") + options + ") end");
        Object *ball = add_box("ball@31", {0.375f, 0.6f, 0}, 0.1f, 1);
        // Runs the world without the scene and stops at the first frame that frees something. The
        // box drops 0.1, which takes about 9 frames.
        for (int i = 0; i < 20 && count_static() == 8; ++i) {
            app_run.stats.app_time += 1 / 60.0f;
            WorldUpdate(app_world);
        }
        ObjectFree(ball);
        return count_static();
    };
    EXPECT_EQ(strike("1"), 7);
    EXPECT_NEAR(body(wall()->shards[7])->mass, 0.5f * 0.2f, 1e-5f);
    EXPECT_EQ(strike("3"), 0); // each supports all others
    // 31 is the uid of the box that strike() drops, so now the wall is hit by its own core, and
    // that frees nothing.
    run("wall.config.core_object = 31");
    EXPECT_EQ(strike("1"), 8);
    run("wall.config.shell_mass = 2 wall:ActivateAllShards()");
    EXPECT_NEAR(body(wall()->shards[0])->mass, 0.25f * 0.2f, 1e-5f);
}

TEST_F(FracturedMeshTest, NothingToWeighByMakesItStandStill) {
    run("wall.config.shell_mass = 0 fra:SetChunkOptions(3, 4)");
    step();
    // The whole shell would cover the hole that option 4 makes of brick 3, so the bricks are shown
    // at once. The missing mass isn't the cause: at the end of this test shell_mass is still 0 and
    // the wall is drawn whole.
    EXPECT_TRUE(wall()->fractured);
    EXPECT_EQ(draw(), "..../.gg./.g../....");
    EXPECT_EQ(run("result = tostring(wall:GetShardAt(3).physicobject)"), "nil");
    EXPECT_EQ(body(wall()->shards[0])->mass, 0);

    // All holes.
    cut(fHole);
    run("wall.object.location = Vec3:Set(0, 0.5, 0)");
    EXPECT_EQ(draw(), "..../..../..../....");
    EXPECT_NEAR(wall()->object->bounds.center.y, 0.5f, 1e-5f);
    EXPECT_NEAR(wall()->object->model_matrix.r3.y, 0.5f, 1e-5f);

    cut();
    run("wall.object.scale = Vec3:Set(0, 0, 0)");
    step(2);
    // A size of 0 can't be inverted, and dividing by it would leave infinite or undefined numbers
    // in the matrix.
    EXPECT_TRUE(mat4_is_finite(wall()->shards[0]->model_matrix));
    run("wall.object.scale = Vec3:Set(1, 1, 1)");
    step();
    EXPECT_EQ(draw(), ".rr./.rr./..../....");
}

TEST_F(FracturedMeshTest, ShardsOutliveTheChunksThatTheyWereMadeFrom) {
    run("fra.options = 32"); // keeps the pieces that there are
    step();
    EXPECT_EQ(wall()->shards.count, 0);
    // A negative number takes the flag away again, so this step makes the bricks.
    run("fra.options = -32");
    step();
    // The flag is back before the chunks go, so the bricks aren't made again from an empty
    // fracture.
    run("fra.options = 32 wall:DetachAllShards() fra:ClearChunks()");
    step(2);
    EXPECT_EQ(wall()->shards.count, 8);
    EXPECT_EQ(draw(), "..../.gg./.gg./....");
}

TEST_F(FracturedMeshTest, RaysMeetItsBricks) {
    step();
    // The wall is whole, but the ray still names the brick it meets. The front lies at half the
    // depth, 0.125.
    SceneRay ray =
        ScenePick(scene, camera, scene->renderlayers[0], {0.3f, 0.2f, 5}, {0.3f, 0.2f, -5}, 64, false);
    EXPECT_EQ(ray.part_index, 7);
    EXPECT_EQ(ray.lod_index, 0);
    EXPECT_EQ(ray.collider_index, 0);
    EXPECT_NEAR(ray.hit_point.z, 0.125f, 1e-4f);
    for (int precision : {kLow, kMedium, kHigh}) {
        ray = SceneRaycast3(scene, 1, {-0.3f, -0.2f, 5}, {-0.3f, -0.2f, -5}, 64, precision, false, "");
        EXPECT_EQ(ray.part_index, 0) << precision;
        // Of the three precisions only kHigh gives a level of detail; the others leave -1.
        EXPECT_EQ(ray.lod_index, precision == kHigh ? 0 : -1);
    }
}

TEST_F(FracturedMeshTest, ScriptsSetItUp) {
    run("wrl:AddCollisionLayer('a', 1) wrl:AddCollisionLayer('b', 2) wrl:AddCollisionLayer('c', 8)");
    run("mesh = scn:AddObject('mesh', Object.ObjectType.kFracturedMesh, 0).data.fracturedmesh cfg = mesh.config");
    step();
    // The entries run in order and share globals such as cfg and brick. The first reads 22 because
    // the new mesh takes in the layers that the world has: 1 + 2 + 8 = 11 for the mask and 11 for
    // the filter. The 61 is core material 6, which replaced 5, followed by a count of 1.
    ExpectScripts({
        {"cfg.shard_collisionlayer_mask + cfg.shard_collisionlayer_filter", "22"},
        {"cfg.shard_collisionlayer_mask = 0 cfg.shard_collisionlayer_mask = 4 return cfg.shard_collisionlayer_mask",
         "4"},
        {"mesh:SetMaterial(0, 1, 0, red)", "false"},
        {"mesh:SetFracture(fra) return mesh:SetMaterial(0, 1, 0, red)", "true"},
        {"mesh:SetMaterial(7, 1, 0, red) or mesh:SetMaterial(0, 1, 1, red)", "false"},
        {"mesh:GetMaterial(0, 1, 0).asset.name", "red"},
        {"mesh:GetMaterial(0, 1, 65535)", "nil"},
        {"mesh:SetCoreMaterial(1, 5) mesh:SetCoreMaterial(1, 6) return mesh:GetCoreMaterial(1) .. cfg.corematerial_count",
         "61"},
        {"mesh:SetFracture(nil) return mesh:GetCoreMaterial(1)", "0"},
        {"mesh.shard_count", "0"},
        {"mesh:GetShardAt(0)", "nil"},
        {"wall:GetShardIndex(wall:GetShardAt(3))", "3"},
        {"mesh:GetShardIndex(wall:GetShardAt(3))", "-1"},
        {"wall:GetShardAt(8)", "nil"},
        {"brick = wall:GetShardAt(1) brick.selected = 1 return brick.selected", "true"},
        {"brick:GetMaterial(1, 0).asset.name .. brick:GetMaterial(1, 1).asset.name", "redgreen"},
        {"brick:GetMaterial(1, 9)", "nil"},
        {"wall:CopyMaterials(0, 1, 2) and brick:GetMaterial(2, 1).asset.name", "green"},
        {"wall:CopyMaterials(0, 4, 2)", "false"},
        {"pcall(function() wall.fractured = true end)", "false"},
    });
}

TEST_F(FracturedMeshTest, ItIsSavedWhole) {
    add_box("weight@31", {0, -0.8f, 0}, 0.1f, 1);
    run(R"(
        Asset.Save(fra.asset) Asset.Save(Lib:GetMesh(20).asset)
        wall.config.core_object, wall.config.shell_mass = 31, 3
        wrl:AddCollisionLayer('all', -1))");
    step();
    run(R"(
        local rope = scn:GetObject(31).physicobject.rigidbody:AddConstraint('rope@4', 0)
        rope.rigidbodyB = wall:GetShardAt(1).physicobject.rigidbody
        rope:Build()
        wrl:AddRigidConstraint(rope)
        wall:DetachAllShards())");
    step(5);
    EXPECT_TRUE(wall()->fractured);
    std::string text = WrittenText(SceneWriteLua, scene);
    EXPECT_THAT(text, testing::HasSubstr("msh:SetFracture(Lib:GetFracture(21))\nmsh:SetMaterial(0,1,0,"));
    EXPECT_THAT(text, testing::HasSubstr("cfg.core_object=31\ncfg.shell_mass=3.000000\n"));
    // A mask adds the bits that it is set to, so the saved script clears it with 0 first.
    EXPECT_THAT(text,
                testing::HasSubstr("cfg.shard_collisionlayer_mask=0\ncfg.shard_collisionlayer_mask=1\n"));
    run("for _, asset in ipairs{red.shader.asset, green.shader.asset, red.asset, green.asset, scn.asset} do "
        "Asset.Save(asset) end");
    load();
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
    EXPECT_EQ(WrittenText(SceneWriteLua, scene), text);
    const RigidConstraint *rope = SceneGetObject(*scene, "weight")->physicobject->rigidbody->constraints[0];
    // The bricks must be there before the next update, because the loaded rope already needs brick
    // 1.
    ASSERT_EQ(wall()->shards.count, 8);
    EXPECT_EQ(rope->second.body, wall()->shards[1]->physicobject);
    EXPECT_EQ(draw(), "..../.rr./.rr./....");
    // Drawing updates the scene, which must not replace the brick that the rope holds.
    EXPECT_EQ(rope->second.body, wall()->shards[1]->physicobject);
}

TEST_F(FracturedMeshTest, ClearedBricksAreMadeWhereTheirWallStands) {
    run("wall.config.shard_to_shard_constraint_type = 0");
    step();
    run("wall:GetShardAt(7).physicobject.rigidbody:Activate(true)");
    step(20);
    EXPECT_LT(wall()->object->model_matrix.r3.y, -0.2f);
    run("wall:ClearShards() wall:UpdateBounds()");
    ASSERT_EQ(wall()->shards.count, 8);
    // The object's matrix followed the fall, but its location is still 0, so brick 0 is at 0 - 0.2
    // again. Placed by the fallen matrix it would be below -0.4.
    EXPECT_NEAR(wall()->shards[0]->physicobject->place.r3.y, -0.2f, 1e-5f);
}
