// Bones as scripts move them, and what hangs from them.
#include "objs/object/tuvo_objectshape.h"
#include "tests/script.h"
#include "tests/skeleton_fixture.h"

TEST_F(SkeletonTest, BonesStartInTheBindPose) {
    run("skl:SetJoint(1, 'elbow', 0, at(1, 2)) skl:SetJoint(0, 'shoulder', -1, at(1, 0))"
        " a = limb('a', 0, 0, red) bone = a:GetBone('elbow')");
    const std::pair<const char *, const char *> cases[] = {
        {"a:GetBoneIndex(bone)..a.bone_count", "12"},
        {"limb('b', 0, 0, red):GetBoneIndex(bone)", "-1"},
        {"a:GetBoneAt(2) or a:GetBone('hand')", "nil"},
        {"bone.flags", "131074"},
        {"bone.location.y..bone.location.x..bone.scale.x..bone.rotation.w", "2011"},
        {"bone.pose_matrix.r3.x..bone.basis_matrix.r3.x", "10"},
        {"a:HaveSelection()", "false"},
        {"a:UpdatePose(false)", "true"},
        {"a:UpdatePose(false)", "false"},
        {"bone.skin_matrix.r3.y", "0"},
    };
    for (auto [code, result] : cases) EXPECT_EQ(run(std::string("result = ") + code), result) << code;

    run("bone.location.x = 3");
    Bone *bone = global<Bone>("bone");
    EXPECT_EQ(FindNumber(lvm->state, "bone.location", "x").place, &bone->transform.location.x);
    const std::pair<const char *, const char *> moves[] = {
        {"bone.basis_matrix.r3.x..bone.pose_matrix.r3.x", "31"},
        {"a:UpdatePose(false) and bone.pose_matrix.r3.x", "4"},
        {"bone.skin_matrix.r3.x", "3"},
        {"a:SetBindPose() and bone.location.x", "0"},
    };
    for (auto [code, result] : moves) EXPECT_EQ(run(std::string("result = ") + code), result) << code;
    run("bone.pose_matrix = at(9, 9)");
    EXPECT_EQ(run("a:UpdatePose(false) result = bone.pose_matrix.r3.x"), "1");
    run("bone.basis_matrix = Mat4:Scale(at(5, 0), 2, 2, 2) bone.selected = true bone.visible = false");
    EXPECT_EQ(run("result = bone.scale.y..bone.location.x..bone.flags..tostring(a:HaveSelection())"),
              "25131073true");
    run("a:SetSkeleton(nil)");
    EXPECT_EQ(run("result = tostring(a:SetBindPose())..a.bone_count"), "false0");
    EXPECT_EQ(run("result = pcall(function() return bone.flags end)"), "false");
}

TEST_F(SkeletonTest, ItsEventsMayEndIt) {
    const char *deeds[] = {"a:SetSkeleton(nil)",
                           "a:SetSkeleton(skl)",
                           "skl:AllocJoints(1)",
                           "skl:SetMesh(nil)",
                           "a.object:Convert(Object.ObjectType.kStaticMesh)",
                           "scn:RemoveObject(a.object, false)"};
    for (const char *deed : deeds) {
        run("a = limb('a', -.75, .75, red)");
        draw();
        listen(&SceneGetObject(*scene, "a")->handler, {kOnBegin, kOnEnd});
        draw();
        EXPECT_EQ(take_heard(), "Begin:a End:a ");
        codes["Begin:a"] = [=] { run(deed); };
        draw();
        codes["Begin:a"] = [=] { ObjectFree(app_event.object); };
        draw();
        codes.clear();
        take_heard();
        SceneRemoveObject(scene, SceneGetObject(*scene, "a"), false);
    }
}

// Wherever it hung from, it stays where it is and hangs from the object itself.
TEST_F(SkeletonTest, ObjectsStayWhereTheyAreWhenTheirBoneGoes) {
    const char *ends[] = {"a:SetSkeleton(skl)", "a:SetSkeleton(nil)",
                          "a.object:Convert(Object.ObjectType.kStaticMesh)"};
    for (const char *end : ends) {
        run("a = limb('a', .5, 0, red) bend(a, 'elbow', 1)");
        draw();
        run("s = shape('s', .25, .75, green).object s:Update(false, false) bone = a:GetBone('elbow')"
            " other = limb('b', 0, 0, red) s:Attach(a.object, other:GetBone('elbow')) first = s.root_bone"
            " s:Attach(a.object, bone)");
        EXPECT_EQ(run("result = tostring(first)..bone.attachment_count..bone:GetAttachment('s').name"
                      "..bone:GetAttachmentIndex(s)..bone:GetAttachmentAt(0).root_bone.attachment_count"),
                  "nil1s01");
        draw();
        run(end);
        draw();
        Object *object = SceneGetObject(*scene, "s");
        EXPECT_EQ(object->root, SceneGetObject(*scene, "a")) << end;
        EXPECT_EQ(object->root_bone, nullptr);
        EXPECT_LT(VecDistance(mat4_get_loc(object->model_matrix), {.25f, .75f, 0}), 1e-5f) << end;
        run("for _, name in ipairs{'a', 'b'} do scn:RemoveObject(scn:GetObject(name), false) end");
    }
}
