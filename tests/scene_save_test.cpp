#include "objs/scene/tuvo_entity.h"
#include "tests/scene_fixture.h"
#include "tests/written.h"

TEST_F(SceneTest, WritesItsText) {
    scene->flags = kSceneActive;
    EXPECT_EQ(WrittenText(SceneWriteLua, scene),
              "local scn=Scene.New(\"level\")\n"
              "scn.active=true\n"
              "scn.visible=false\n"
              "scn.store_audioeffects=false\n"
              "scn.debug_shapes=0\n"
              "scn.debug_bounds=0\n"
              "scn.debug_relations=0\n"
              "scn.debug_misc=0\n"
              "--{{\n"
              "scn.cursor_location=Vec4:Set(0.000000,0.000000,0.000000,0.000000)\n"
              "scn.cursor_normal=Vec4:Set(0.000000,0.000000,0.000000,0.000000)\n"
              "--}}\n"
              "scn.renderlayer_mask=0\n");
}

TEST_F(SceneTest, LoadsWhatItSaved) {
    run(R"(
        scn.visible=true scn.debug_misc=17 scn.cursor_normal=Vec4:Set(1,2,3,4) scn.renderlayer_mask=5
        for _,name in ipairs{'a','b','c','d'} do scn:AddEmpty(name) end
        a,b,c,d=scn:GetObjectAt(0),scn:GetObjectAt(1),scn:GetObjectAt(2),scn:GetObjectAt(3)
        a:Attach(c,nil) b:Attach(d,nil) d.flags=524288 -- made by a sequence
        local camera=scn:AddCamera('a "camera"',1)
        Lib:AddAsset('paint',Asset.AssetType.kMaterial) Lib:AddAsset('other',Asset.AssetType.kScene)
        paint=Material.New('paint')
        local all=scn:AddRenderLayer('all',4) all.name='a\n@layer' all.cap=-1 all:SetCamera(camera) all:SetMaterial(paint)
        local own=scn:AddRenderLayer('own',-1) own.sorting_method=3 own.occlusion_mask=131072
        local passing=scn:AddCamera('e',1) passing.object.flags=524288 own:SetCamera(passing)
        scn:AddSubScene() scn:AddSubScene() scn:SetSubScene(1,Lib:GetAsset('other',-1),true)
        scn:AddVariable('speed',102) scn:AddVariable('.hidden',102)
        local gone,kept=scn:AddEmpty('gone'),scn:AddEmpty('kept') gone:AddEmpty('too')
        gone.location=Vec3:Set(0,0,5) gone:Update(true,true)
        local box=scn:AddEmpty('box') kept:Attach(box,nil) box:Update(true,true)
        scn:RemoveObject(gone,false) scn:RemoveObject(box,true))");
    std::string saved = WrittenText(SceneWriteLua, scene);
    EXPECT_TRUE(AssetSave(scene->asset)) << log();
    run("names={} for i=0,scn.object_count-1 do names[i+1]=scn:GetObjectAt(i).name end "
        "result=table.concat(names)");
    EXPECT_EQ(names(), "abcda \"camera\"egonekepttoobox");
    EXPECT_EQ(SceneFree(scene), nullptr);

    scene = LibGetScene("level");
    ASSERT_TRUE(scene) << log();
    // Neither what a sequence made nor what is about to go, nor what hangs on them.
    EXPECT_EQ(names(), "aca \"camera\"kept");
    EXPECT_EQ(WrittenText(SceneWriteLua, scene), saved);
    EXPECT_EQ(scene->renderlayers[0]->cap, -1);
    EXPECT_STREQ(scene->renderlayers[0]->name, "a\n@layer");
    EXPECT_EQ(scene->renderlayers[1]->cap, 1);
    EXPECT_EQ(scene->renderlayers[0]->material, LibGetMaterial("paint"));
    EXPECT_EQ(scene->variables.count, 1);
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
}

// Their text holds more numbers than one function of Lua's can.
TEST_F(SceneTest, LoadsManyObjects) {
    static constexpr uint32_t kCount = 25000;
    for (uint32_t i = 0; i < kCount; ++i) {
        Object *object = SceneAddObject(scene, "o", ObjectType::kEmpty, 0);
        mat4 &basis = object->transform.basis_matrix;
        float number = float(i);
        for (vec4 *row : {&basis.r0, &basis.r1, &basis.r2}) {
            *row = {number + 0.1f, number + 0.2f, number + 0.3f, 0};
            number += kCount;
        }
        if (i % 1000 == 1) ObjectAttach(object, scene->objects[i - 1]);
    }
    std::vector<uint32_t> uids;
    for (const Object *object : scene->objects) uids.push_back(object->uid);
    EXPECT_TRUE(AssetSave(scene->asset));
    EXPECT_EQ(SceneFree(scene), nullptr);
    scene = LibGetScene("level");
    ASSERT_TRUE(scene);
    ASSERT_EQ(scene->objects.count, kCount) << log();
    for (uint32_t i = 0; i < kCount; ++i) ASSERT_EQ(scene->objects[i]->uid, uids[i]) << i;
}

// An object may have the uid of an asset.
TEST_F(SceneTest, CopiesShareTheirAssets) {
    run("Lib:AddAsset('walk@5',Asset.AssetType.kScript) box=scn:AddEmpty('box@5') "
        "box.handler:AddThread(nil):SetScript(Script.New('walk')) copy=box:Duplicate(7806)");
    EXPECT_EQ(run("result=copy.handler:GetThread('walk')~=nil"), "true") << log();
}

struct EntityTest : SceneTest {
    EntityTest() {
        run("Lib:AddAsset('lamp',Asset.AssetType.kEntity) ent=Entity.New('lamp') other=Scene.New(nil) "
            "function fill(text) Stream.SetData(ent.object,text,#text) end "
            "function place(x) return Mat4:SetLoc(Mat4:Identity(),Vec3:Set(x,0,0)) end");
    }
};

TEST_F(EntityTest, CopiesItsObjectsIntoAScene) {
    // The first matrix in the text isn't the first object's.
    run(R"(fill[[
        local scn=Lib:GetScene(77)
        local obj=scn:AddObject("Lamp@10",7629164,2)
        obj.renderlayer_mask=10
        obj.data.lightsource.color=Vec4:Set(1,1,1,1) local unused=Mat4:Set(5,0,0,0,0,5,0,0,0,0,5,0,0,0,0,5)
        obj.basis_matrix=Mat4:Set(1,0,0,0,0,1,0,0,0,0,1,0,9,9,9,1)
        obj:Update(false,false)
        obj=scn:AddObject("Shade@110",7368037,0)
        obj:Attach(scn:GetObject(10),nil)
        obj.basis_matrix=Mat4:Set(1,0,0,0,0,1,0,0,0,0,1,0,0,2,0,1)
        obj:Update(false,false)]])");
    listen(&scene->handler, {kOnAdd});
    codes["Add"] = [] { listen(&app_event.object->handler, {kOnCreate}); };
    std::string places;
    codes["Create:Lamp"] = [&] { places += std::to_string(int(app_event.object->transform.location.x)); };
    EXPECT_EQ(run("a=scn:AddEntity(ent,place(3)) b=scn:AddEntity(ent,place(4)) result=a.name..b.name"),
              "LampLamp")
        << log();
    EXPECT_EQ(places, "34");
    EXPECT_EQ(scene->objects.count, 4u);
    std::set<uint32_t> uids;
    for (const Object *object : scene->objects) uids.insert(object->uid);
    EXPECT_EQ(uids.size(), 4u);
    EXPECT_EQ(scene->objects[3]->root, scene->objects[2]);
    EXPECT_EQ(mat4_get_loc(scene->objects[3]->model_matrix), (vec3{4, 2, 0}));
    EXPECT_EQ(scene->objects[0]->renderlayer_mask, 10u);
    EXPECT_EQ(run("result=scn:AddEntity(nil,place(1))"), "nil");
    EXPECT_EQ(run("result=scn:AddEntity(Entity.New(nil),place(1))"), "nil");
    EXPECT_EQ(run("result=other:AddEntity(ent,place(1))"), "nil");
    EXPECT_THAT(log(), testing::HasSubstr("Nothing is added"));
    // A scene without an entry works as long as the text doesn't ask the library for it.
    run("fill'scn:AddObject(\"Bulb@3\",7368037,0)'");
    EXPECT_EQ(run("result=other:AddEntity(ent,place(6)).location.x"), "6");
    run("fill'scn:AddEmpty(\"Plug\")'");
    EXPECT_EQ(run("plug=scn:AddEntity(ent,place(8)) result=plug.name..plug.location.x"), "Plug8");
}

TEST_F(EntityTest, IsSavedWithItsThumbnail) {
    run("fill'obj=\"]]\"' ent:SetThumbnail(('\\0\\255x'):rep(16),4,4,3)");
    Entity *entity = LibGetEntity("lamp");
    EXPECT_EQ(entity->thumbnail->texmap.pixels.size, 48u);
    EXPECT_TRUE(AssetSave(entity->asset));
    EXPECT_EQ(EntityFree(entity), nullptr);
    entity = LibGetEntity("lamp");
    ASSERT_TRUE(entity && entity->thumbnail) << log();
    EXPECT_EQ(StreamView(entity->object), "obj=\"]]\"");
    EXPECT_EQ(entity->thumbnail->texmap.pixels.data[1], 255);
    EXPECT_EQ(entity->thumbnail->texmap.byte, 3);
    run("ent=Lib:GetEntity('lamp') ent:SetThumbnail('short',200,200,4)");
    EXPECT_TRUE(AssetSave(entity->asset));
    EXPECT_THAT(run("result=raises(function() ent:SetThumbnail('',1,-1,1) end)"),
                testing::HasSubstr("number must not be negative"));
    run("ent:SetThumbnail(('z'):rep(40),2,4,5)");
    EXPECT_THAT(log(), testing::HasSubstr("1 to 4 channels"));
    EXPECT_EQ(entity->thumbnail->texmap.byte, 4);
    run("ent:SetThumbnail('',0,4,3)");
    EXPECT_EQ(entity->thumbnail, nullptr);
}
