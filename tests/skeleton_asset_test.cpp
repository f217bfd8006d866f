// Skeletons, armatures and poses as scripts and saved text use them.
#include "objs/skeleton/tuvo_armature.h"
#include "tests/skeleton_fixture.h"

using testing::ElementsAre;
using testing::HasSubstr;

TEST_F(SkeletonTest, JointsAreSetAndFound) {
    // Parents are -1, 0, 1 and 2, a chain, and the x positions run from 1 to 4. Joint 4 is
    // allocated but not set, so its name is empty and its parent 0.
    run("skl:AllocJoints(5) for i, name in ipairs{'hip', 'arm', 'arm', 'leg'} do skl:SetJoint(i - 1, name, i - 2, at(i, 0)) end"
        " function name(i) return skl:GetJointAt(i).name end");
    // The cases build on each other. Of two joints set as arm the later one is found; renaming
    // adds the first free number, so arm0 and then arm1, and a joint may keep the name it has.
    // Names end at 31 characters, and parent 5 of five joints becomes -1.
    const std::pair<const char *, const char *> cases[] = {
        {"skl:GetJointIndex(skl:GetJoint('arm'))", "2"},
        {"skl:GetJoint('Arm') or skl:GetJoint(nil)", "nil"},
        {"skl:GetJointIndex(nil)", "-1"},
        {"skl:GetJointIndex(Skeleton.New(nil):GetJoint(''))", "-1"},
        {"tostring(skl:RenameJoint(3, 'arm'))..name(3)", "truearm0"},
        {"tostring(skl:RenameJoint(0, 'arm'))..name(0)", "truearm1"},
        {"tostring(skl:RenameJoint(0, 'arm1'))..name(0)", "truearm1"},
        {"skl:RenameJoint(5, 'arm')", "false"},
        {"skl:GetJointAt(5)", "nil"},
        {"skl:GetJointAt(4).name..skl:GetJointAt(4).parent_index", "0"},
        {"skl:GetJointAt(1).parent_index", "0"},
        {"skl:SetJoint(1, ('x'):rep(40), 5, at(0, 0)) and #name(1)..skl:GetJointAt(1).parent_index", "31-1"},
        {"skl:SetJoint(5, 'arm', 0, at(0, 0))", "false"},
        {"pcall(skl.GetJointAt, skl, -1)", "false"},
        {"pcall(skl.SetJoint, skl, 0, 'arm', 0, nil)", "false"},
    };
    for (auto [code, result] : cases) EXPECT_EQ(run(std::string("result = ") + code), result) << code;
    run("copy = skl:GetJointAt(2).bind_matrix copy.r3 = Vec4:Set(9, 9, 9, 9)");
    EXPECT_EQ(run("result = skl:GetJointAt(2).bind_matrix.r3.x"), "3");

    // size is half the extent: 2, 4 and 2 give 1, 2 and 1, and center is min plus size. The radius
    // is the largest of these halves, not the length of the diagonal.
    run("skl:AllocJoints(2) skl:SetJoint(0, 'a', -1, at(0, 0, 0)) skl:SetJoint(1, 'b', -1, at(2, 4, -2))"
        " skl:CalculateLocalBounds()");
    const LocalBounds &bounds = LibGetSkeleton("bones")->localbounds;
    EXPECT_EQ(bounds.min, (vec3{0, 0, -2}));
    EXPECT_EQ(bounds.size, (vec3{1, 2, 1}));
    EXPECT_EQ(bounds.center, (vec3{1, 2, -1}));
    EXPECT_EQ(bounds.radius, 2);
}

// Whoever follows parents comes to an end.
TEST_F(SkeletonTest, FilesMayNameAnyParents) {
    Skeleton *skeleton = LibGetSkeleton("bones");
    std::vector<Joint> joints(8);
    // Joints 2, 3 and 4 form a ring, 6 is its own parent and 99 doesn't exist; these all count as
    // roots, while 5 keeps its parent 4. Only SkeletonGetParents() corrects them: the stored 99
    // stays.
    const int32_t stored[] = {-1, 0, 3, 4, 2, 4, 6, 99};
    for (size_t i = 0; i < joints.size(); ++i) {
        joints[i].parent_index = stored[i];
        joints[i].bind_matrix = mat4_identity();
        memset(joints[i].name, 'x', sizeof joints[i].name);
    }
    std::string data(geometry_bytes(joints));
    // The two extra bytes don't make up a whole joint and are ignored. The names come without a
    // terminator, which loading has to supply.
    SkeletonSetJointData(skeleton, data + "..", uint32_t(data.size() + 2));
    EXPECT_THAT(SkeletonGetParents(skeleton), ElementsAre(-1, 0, -1, -1, -1, 4, -1, -1));
    EXPECT_EQ(skeleton->joints[7].parent_index, 99);
    EXPECT_EQ(strlen(skeleton->joints[7].name), kNameLength);
    // A matrix of zeros can't be inverted, so joint 1 counts as a root although its stored parent
    // is still 0.
    SkeletonSetJoint(skeleton, 0, "flat", -1, {});
    EXPECT_EQ(SkeletonGetParents(skeleton)[1], -1);

    SkeletonSetJointData(skeleton, data, uint32_t(data.size() + 1));
    EXPECT_THAT(log(), HasSubstr("it is shorter than its text says"));
    EXPECT_EQ(skeleton->joints.size(), 8u);
    run("joint = skl:GetJointAt(1) Skeleton.SetJointData(skl, '', 0) result = joint.name");
    EXPECT_EQ(run("result = skl.joint_count"), "0");
    EXPECT_EQ(run("result = pcall(function() return joint.name end)"), "false");
    EXPECT_EQ(run("result = pcall(Skeleton.SetJointData, nil, '', 0)"), "false");
}

TEST_F(SkeletonTest, OnlyMeshesThatFitAreBound) {
    // The order matters: a refused SetMesh() leaves arm bound. AllocJoints() returns nothing that
    // counts as true, so or goes on to the call behind it.
    const std::pair<const char *, const char *> cases[] = {
        {"skl:VerifyMesh(arm)", "true"},
        {"skl:VerifyMesh(square)", "false"}, // has no weights
        {"skl:VerifyMesh(nil)", "false"},
        {"skl:SetMesh(square)", "false"},
        {"skl.mesh.asset.name", "arm"},
        {"skl:AllocJoints(1) or skl:SetMesh(arm)", "false"}, // names two joints
        {"skl:SetMesh(nil)", "true"},
        {"skl.mesh", "nil"},
    };
    for (auto [code, result] : cases) EXPECT_EQ(run(std::string("result = ") + code), result) << code;
    EXPECT_EQ(LibGetMesh("arm")->asset->links, 0u);
}

TEST_F(SkeletonTest, ArmaturesMaskJoints) {
    run("Lib:AddAsset('upper@33', Asset.AssetType.kArmature) upper = Armature.New('upper')");
    // Until a skeleton is set there are no joints to mask. The one byte '\2' covers joint 0, and
    // joint 1, which it doesn't reach, is filled in as 1, hence the saved \002\001. Joints the
    // skeleton gains later read as false.
    const std::pair<const char *, const char *> cases[] = {
        {"upper:SetMask(0, true)", "false"},
        {"upper:SetSkeleton(skl)", "true"},
        {"upper:GetMask(0)", "false"},
        {"upper:SetMask(1, 5) and upper:GetMask(1)", "true"},
        {"upper:SetMask(2, true)", "false"},
        {"Armature.SetMaskData(upper, '\\2') or upper:GetMask(0)", "true"},
        {"upper:GetMask(1)", "true"}, // beyond the data
        {"skl:AllocJoints(9) or upper:GetMask(5)", "false"},
    };
    for (auto [code, result] : cases) EXPECT_EQ(run(std::string("result = ") + code), result) << code;

    save("bones", AssetType::kSkeleton);
    save("upper", AssetType::kArmature);
    const std::string skeleton = read("bones@32.skl"), whole = read("upper@33.arm");
    EXPECT_THAT(whole, HasSubstr("Armature.SetMaskData(arm,\"\\002\\001\")\n"));
    std::filesystem::remove("bones@32.skl");
    reopen();
    Armature *upper = LibGetArmature("upper");
    // With the skeleton's file gone, the armature must still write the same reference and mask, or
    // saving would lose them.
    save("upper", AssetType::kArmature);
    EXPECT_EQ(read("upper@33.arm"), whole);
    ++upper->asset->links; // as an action does
    EXPECT_FALSE(ArmatureSetSkeleton(upper, nullptr));
    --upper->asset->links;
    EXPECT_TRUE(ArmatureSetSkeleton(upper, nullptr));
    save("upper", AssetType::kArmature);
    EXPECT_EQ(read("upper@33.arm"), "local arm=Armature.New(\"upper\")\n");
}

TEST_F(SkeletonTest, PosesAreCopiedAndBlended) {
    run("a = limb('a', 0, 0, red) pose, other = Pose.New(), Pose.New()");
    // Poses blend only if their bone counts match. A factor of -1 acts as 0, so x stays 0. Halfway
    // to a turn of 90 degrees is 45, whose sine is 0.71, where mixing the matrices entry by entry
    // would give 0.50; the position goes from 0 over 1 to 2.
    const std::pair<const char *, const char *> cases[] = {
        {"pose.bone_count", "0"},
        {"pose:GetBoneMatrix(0).r0.x", "1"},
        {"pose:SetBoneMatrix(0, at(0, 0))", "false"},
        {"pose:Blend(nil, 1)", "false"},
        {"pose:Blend(other, 1)", "true"},
        {"a:SetPose(pose)", "false"},
        {"a:GetPose(nil) or a:SetPose(nil)", "false"},
        {"a:GetPose(pose) and pose.bone_count", "2"},
        {"pose:Blend(other, 1)", "false"},
        {"a:GetPose(other) and other:SetBoneMatrix(1, Mat4:Rotate(at(2, 0), 90, 0, 0, 1))", "true"},
        {"pose:SetBoneMatrix(2, at(0, 0))", "false"},
        {"pose:Blend(other, -1) and pose:GetBoneMatrix(1).r3.x", "0"},
        {"pose:Blend(other, .5) and string.format('%.2f', pose:GetBoneMatrix(1).r0.y)", "0.71"},
        {"pose:GetBoneMatrix(1).r3.x", "1"},
        {"a:SetPose(pose) and a:GetBoneAt(1).location.x", "1"},
        {"pose:Blend(other, 1) and pose:GetBoneMatrix(1).r3.x", "2"},
    };
    for (auto [code, result] : cases)
        EXPECT_EQ(run(std::string("result = ") + code), result) << code << log();
    run("pose, other = nil collectgarbage()");
}

// Blended towards another one in every frame, a pose gets there. It sets out from where it is, too.
TEST_F(SkeletonTest, PosesArriveWhateverTheirMatrices) {
    // Besides plain and turned matrices there are a mirrored one, a sheared one and two without an
    // inverse, as they scale all axes or just z to zero.
    run(R"(
        a = limb('a', 0, 0, red)
        local function make(x, y, z, scale) return Mat4:SetLocRotScl(Vec3:Set(x, y, z), Vec3:Set(x, y, z), scale) end
        local plain, turned = Mat4:Identity(), make(100, 20, 170, Vec3:Set(1, 2, 3))
        local mirrored = Mat4:Scale(make(30, 10, 60, Vec3:One()), -1, 2, 3)
        local sheared = Mat4:Mul(make(0, 0, 0, Vec3:Set(1, 3, 1)), make(10, 20, 40, Vec3:One()))
        local nothing, flat = make(0, 0, 0, Vec3:Zero()), make(0, 0, 90, Vec3:Set(1, 1, 0))
        matrices = {plain, turned, mirrored, sheared, nothing, flat}
        function miss(a, b)
            local most = 0
            for _, row in ipairs{'r0', 'r1', 'r2', 'r3'} do
                for _, column in ipairs{'x', 'y', 'z'} do
                    local off = math.abs(a[row][column] - b[row][column])
                    if not (off <= most) then most = off end -- also what isn't a number
                end
            end
            return most
        end
        pose, goal = Pose.New(), Pose.New()
        a:GetPose(pose) a:GetPose(goal)
        function blend(from, to, factor, times)
            pose:SetBoneMatrix(0, matrices[from])
            goal:SetBoneMatrix(0, matrices[to])
            for i = 1, times do pose:Blend(goal, factor) end
            return pose:GetBoneMatrix(0)
        end)");
    for (int from = 1; from <= 6; ++from) {
        for (int to = 1; to <= 6; ++to) {
            std::string ends = std::to_string(from) + ',' + std::to_string(to);
            // A tiny step must stay near the start and an almost full one must land near the goal.
            // The largest move is 170, of which 1e-5 is 0.0017, well below 0.01.
            EXPECT_EQ(run("local a,b=matrices[" + std::to_string(from) + "],matrices[" + std::to_string(to) +
                          "] result=tostring(miss(blend(" + ends + ",1e-5,1),a)<0.01 and miss(blend(" + ends +
                          ",1-1e-5,1),b)<0.01)"),
                      "true")
                << ends;
            // Exactly one of the two is mirrored, as in 1,3 but not in 3,3. Such pairs skip the
            // long run below, not the check above.
            bool turns_inside_out = (from == 3) != (to == 3);
            if (turns_inside_out) continue;
            // Each step leaves 0.98 of the way, and after 1500 steps next to nothing is left, so a
            // larger miss means that the pose got stuck or drifted.
            EXPECT_EQ(run("result=tostring(miss(blend(" + ends + ",0.02,1500),matrices[" +
                          std::to_string(to) + "])<1e-3)"),
                      "true")
                << ends;
        }
    }
}
