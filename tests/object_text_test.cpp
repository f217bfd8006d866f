#include "objs/base/tuvo_uidmap.h"
#include "objs/camera/tuvo_camera.h"
#include "objs/camera/tuvo_lightsource.h"
#include "objs/object/tuvo_objecttext.h"
#include "tests/object_fixture.h"
#include "tests/written.h"

static constexpr uint32_t kSceneFlags = 7806; // what a scene saves of its objects

static std::string write(const Object &object, uint32_t save_flags = kSceneFlags) {
    return WrittenText([&](LuaText *text) {
        LuaTextList list(text);
        ObjectWriteLua(object, save_flags, text);
    });
}

TEST_F(ObjectTest, WritesItsText) {
    Object *box = add("Box@10");
    box->renderlayer_mask = 1;
    box->flags |= kObjectCreated | kObjectRemoved; // a copy is there to stay
    EXPECT_EQ(write(*box), "local obj=scn:AddObject(\"Box@10\",7368037,0)\n"
                           "obj.flags=8388610\n"
                           "obj.priority=0\n"
                           "obj.renderlayer_mask=1\n"
                           "obj.bounds.clip_precision=0\n"
                           "obj.basis_matrix=Mat4:Set(1.000000,0.000000,0.000000,0.000000,0.000000,1.000000,"
                           "0.000000,0.000000,0.000000,0.000000,1.000000,0.000000,0.000000,0.000000,0.000000,"
                           "1.000000)\n"
                           "obj:Update(false,false)\n");
    EXPECT_TRUE(write(*box, fRename)
                    .starts_with("local obj=scn:AddObject(\"@10\",7368037,0)\n"
                                 "obj.name=\"Box\"\n"));
    // Flags that new objects have come back unless all are cleared first.
    box->flags = kObjectVisible;
    EXPECT_NE(write(*box).find("obj.flags=0\nobj.flags=2\n"), std::string::npos);
    box->flags |= kObjectSpawned;
    EXPECT_EQ(write(*box), "");
}

// Saves everything, loads it into the other scene and compares what both save.
TEST_F(ObjectTest, LoadsWhatItSaved) {
    Object *root = add("root"), *lens = add("lens", root, ObjectType::kCamera);
    Object *spot = SceneAddObject(&scene, "spot", ObjectType::kLightSource, kSpot);
    ObjectAttach(spot, lens);
    ObjectRename(root, "a \"quoted\" na@me");
    root->flags |= kObjectQuaternion;
    root->transform.rotation = {0, 0, 0.6f, 0.8f};
    root->priority = 9;
    move(root, {1, 2, 3});
    lens->bounds.clip_precision = 3;
    lens->bounds.distance = 50;
    lens->renderlayer_mask = 6;
    ObjectGetData<Camera>(lens)->fov = 30;
    ObjectGetData<LightSource>(spot)->square = true;
    VariableSetString(ObjectAddVariable(spot, "text@7", VariableType::kString), "]]\n\"");
    ObjectAddVariable(spot, ".hidden", VariableType::kInt);
    utils_copy_text(ObjectAddVariable(spot, "", VariableType::kInt)->name, "a@b");

    ObjectUpdate(root, true);
    std::string saved = write(*root);
    ObjectRunLua(&other, saved);
    ASSERT_EQ(other.objects.count, 3u);
    EXPECT_EQ(write(*other.objects[0]), saved);
    EXPECT_STREQ(other.objects[0]->name, root->name);
    EXPECT_EQ(other.objects[0]->uid, root->uid);
    EXPECT_EQ(other.objects[2]->variables.count, 2);
    EXPECT_TRUE(ObjectGetVariable(*other.objects[2], "a@b"));
    EXPECT_EQ(other.objects[2]->root, other.objects[1]);
}

TEST_F(ObjectTest, StaysWhereItIsWhenItsParentIsLeftOut) {
    Object *parent = add("parent"), *child = add("child", parent);
    move(parent, {1, 0, 0});
    move(child, {0, 2, 0});
    ObjectUpdate(parent, true);
    ObjectRunLua(&other, write(*child, kSceneFlags & ~fRoot));
    EXPECT_EQ(mat4_get_loc(other.objects[0]->transform.basis_matrix), (vec3{1, 2, 0}));
    EXPECT_EQ(other.objects[0]->root, nullptr);
}

TEST_F(ObjectTest, CopiesReferToEachOther) {
    Object *house = add("house@1"), *door = add("door@12", house), *knob = add("knob@123", door);
    VariableSetString(ObjectAddVariable(door, "note@5", VariableType::kString), ":Add(\"x@1\") 123 @12");
    move(knob, {0, 0, 4});
    run("return (function() copy=scn:GetObject('door'):Duplicate(7806) end)()");
    ASSERT_EQ(scene.objects.count, 5u) << StreamView(log_stream);
    Object *copy = scene.objects[3], *inner = scene.objects[4];
    EXPECT_EQ(run("userdata_equals(copy,scn:GetObject('" + std::to_string(copy->uid) + "'))"), "true");
    EXPECT_STREQ(copy->name, "door");
    EXPECT_EQ(copy->root, house);
    EXPECT_EQ(inner->root, copy);
    EXPECT_EQ(inner->transform.location.z, 4);
    EXPECT_EQ(door->uid, 12u);
    for (uint32_t uid : {copy->uid, inner->uid}) EXPECT_GT(uid, 123u);
    EXPECT_NE(copy->variables[0]->uid, 5u);
    EXPECT_STREQ(copy->variables[0]->_string, ":Add(\"x@1\") 123 @12");

    door->flags |= kObjectHeld;
    EXPECT_EQ(ObjectDuplicate(*door, kSceneFlags), nullptr);
}

// What a sequence holds has no name in texts, so the copy is hung from it afterwards.
TEST_F(ObjectTest, CopiesHangWhereTheOriginalDoes) {
    Object *statue = add("statue"), *flag = add("flag", statue);
    move(statue, {5, 0, 0});
    move(flag, {0, 2, 0});
    statue->flags |= kObjectHeld;
    ObjectUpdate(statue, true);
    Object *copy = ObjectDuplicate(*flag, kSceneFlags);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->root, statue);
    move(statue, {7, 0, 0});
    ObjectUpdate(statue, true);
    EXPECT_EQ(mat4_get_loc(copy->model_matrix), (vec3{7, 2, 0}));
    EXPECT_EQ(ObjectDuplicate(*flag, kSceneFlags & ~fRoot)->root, nullptr);
}

TEST_F(ObjectTest, CopiesAreMirroredAsTheOriginalIs) {
    add("sprite", add("hero"));
    run("return (function() scn:GetObject('sprite').scale=Vec3:Set(-1,1,1) end)()");
    Object *copy = ObjectDuplicate(*SceneGetObject(scene, "hero"), kSceneFlags);
    ASSERT_TRUE(copy && copy->attachments.count);
    EXPECT_EQ(copy->attachments[0]->transform.scale, (vec3{-1, 1, 1}));
    EXPECT_EQ(copy->attachments[0]->transform.rotation, vec4());
}

// Names are data, whatever they look like.
TEST_F(ObjectTest, ANameRunsNoCode) {
    Object *object = add("\",1,1) hacked=true --[[");
    Object *copy = ObjectDuplicate(*object, kSceneFlags);
    ASSERT_TRUE(copy);
    EXPECT_STREQ(copy->name, object->name);
    EXPECT_EQ(run("hacked"), "nil");
}

// A text in force renews what it creates and nothing else, and scripts that hear of its events don't notice.
TEST(UidMap, RenewsWhatATextCreates) {
    UidMap uids(
        "x=\":AddObject(\" -- it's\ny=scn:AddObject(\"box@50\",1) z=\"no@51\" scn:AddEmpty('own@52')");
    EXPECT_EQ(uids.fresh.size(), 2u);
    EXPECT_NE(UtilsKeyUid("52"), 52u);
    EXPECT_EQ(UtilsKeyUid("50"), uids.first);
    EXPECT_EQ(UtilsKeyUid("51"), 51u);
    ++event_dispatches;
    EXPECT_EQ(UtilsKeyUid("50"), 50u);
    --event_dispatches;
}

TEST_F(ObjectTest, AVeryLongTextLoads) {
    Stream stream = {.growth = kStreamLargeSteps};
    LuaText text = {&stream, {}};
    {
        LuaTextList list(&text);
        for (int i = 0; i < 30000; ++i) {
            Object *object = add("");
            float f = float(i); // no number stands twice in the text
            ObjectSetBasis(object, {{f + 0.1f, f + 0.2f, f + 0.3f},
                                    {f + 0.4f, f + 0.5f, f + 0.6f},
                                    {f + 0.7f, f + 0.8f, f + 0.9f},
                                    {f + 0.15f, f + 0.25f, f + 0.35f, 1}});
            ObjectWriteLua(*object, kSceneFlags, &text);
        }
    }
    ObjectRunLua(&other, StreamView(stream));
    StreamFree(&stream);
    ASSERT_EQ(other.objects.count, 30000u) << StreamView(log_stream);
    EXPECT_EQ(other.objects[29999]->transform.location, scene.objects[29999]->transform.location);
}
