// Constraints of bones, and chains of bones that reach for something.
#include "objs/constraint/tuvo_constraint.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/object/tuvo_scene.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "objs/skeleton/tuvo_skeletalmesh.h"
#include "tests/lib_fixture.h"
#include "tests/script.h"

// An arm along X, of links that are 1 long, at (10, 0, 0). Its last bone reaches for the goal.
struct BoneConstraintTest : LibTest {
    BoneConstraintTest() {
        open_project();
        EXPECT_EQ(run(R"(
            Lib:AddAsset('level@7', Asset.AssetType.kScene)
            scn = Scene.New('level')
            function at(x, y, z) return Mat4:Translate(Mat4:Identity(), x, y, z) end
            function arm(links)
                Lib:AddAsset('bones'..links, Asset.AssetType.kSkeleton)
                local skeleton = Skeleton.New('bones'..links)
                skeleton:AllocJoints(links + 2)
                for i = 0, links + 1 do skeleton:SetJoint(i, 'joint'..i, i - 1, at(i, 0, 0)) end
                mesh = scn:AddSkeletalMesh('arm')
                mesh:SetSkeleton(skeleton)
                object = mesh.object
                object.location, object.visible = Vec3:Set(10, 0, 0), true
                hand = mesh:GetBoneAt(links)
                reach = hand:AddConstraint('reach', Constraint.ConstraintType.kInverseKinematics)
                reach.enabled, it = true, reach.data.inverse_kinematics
                it.target, it.chain_length = goal.uid, links
            end
            function turn(bone, angle) bone.basis_matrix = Mat4:Rotate(bone.basis_matrix, angle, 0, 0, 1) end
            -- where the bones are once the goal is there
            function places(x, y, z)
                goal.location = Vec3:Set(10 + x, y, z)
                goal:Update(false, true)
                object:Update(false, true)
                local text = ''
                for i = 0, mesh.bone_count - 1 do
                    local place = mesh:GetBoneAt(i).pose_matrix.r3
                    text = text..(' %.2f,%.2f,%.2f'):format(place.x, place.y, place.z):gsub('%-(0%.00)', '%1')
                end
                return text:sub(2)
            end
            -- how far the hand is from the goal, and how much the links have grown
            function misses(x, y, z)
                places(x, y, z)
                local far = Vec3:Distance(Vec4:ToVec3(hand.pose_matrix.r3), Vec3:Set(x, y, z))
                local grown = 0
                for i = 1, mesh.bone_count - 1 do
                    local a, b = mesh:GetBoneAt(i - 1).pose_matrix.r3, mesh:GetBoneAt(i).pose_matrix.r3
                    grown = math.max(grown, math.abs(Vec3:Distance(Vec4:ToVec3(a), Vec4:ToVec3(b)) - 1))
                end
                return far, grown
            end
            goal = scn:AddEmpty('goal').uid and scn:GetObject('goal')
            goal.visible = true
            result = goal.name)"),
                  "goal");
    }
};

TEST_F(BoneConstraintTest, ReachForTheirTarget) {
    run("arm(1)"); // aims
    ExpectScripts({
        {"places(0, 5, 0)", "0.00,0.00,0.00 0.00,1.00,0.00 0.00,2.00,0.00"},
        {"places(0, 0, -0.5)", "0.00,0.00,0.00 0.00,0.00,-1.00 0.00,0.00,-2.00"},
        {"places(-3, 0, 0)", "0.00,0.00,0.00 -1.00,0.00,0.00 -2.00,0.00,0.00"},
        {"places(0, 0, 0)", "0.00,0.00,0.00 1.00,0.00,0.00 2.00,0.00,0.00"},
        {"hand.flags", "131078"},
    });
    run("arm(2)"); // a straight one bends upwards
    ExpectScripts({
        {"places(1.2, 0, 0)", "0.00,0.00,0.00 0.60,0.00,0.80 1.20,0.00,0.00 1.80,0.00,-0.80"},
        {"places(0, 9, 0)", "0.00,0.00,0.00 0.00,1.00,0.00 0.00,2.00,0.00 0.00,3.00,0.00"},
        {"places(0, 1.2, 0)", "0.00,0.00,0.00 0.00,0.60,0.80 0.00,1.20,0.00 0.00,1.80,-0.80"},
    });
    run("turn(mesh:GetBoneAt(1), 30)"); // and a bent one as it is bent
    ExpectScripts({
        {"places(1.2, 0, 0)", "0.00,0.00,0.00 0.60,-0.80,0.00 1.20,0.00,0.00 1.80,0.80,0.00"},
        {"places(1.2, 0, 0)", "0.00,0.00,0.00 0.60,-0.80,0.00 1.20,0.00,0.00 1.80,0.80,0.00"},
    });
    for (const char *solver :
         {"arm(2) it.generic_solver = true", "arm(5)", "arm(5) it.continuous = true", "arm(2)"}) {
        run(std::string(solver) + " it.max_iterations = 50");
        for (const char *goal : {"1, 1, 0.5", "0, 0, 0", "0.3, -1, 1", "1, 0, 0", "-1, 0, 0", "0, 0, 1.5"}) {
            std::string code = std::string("return (function() local far, grown = misses(") + goal +
                               ") return (far < 0.01 and grown < 0.001) or far..' '..grown end)()";
            EXPECT_EQ(RunScript(lvm->state, code), "true") << solver << ' ' << goal;
        }
    }
    run("it.generic_solver, it.continuous, it.position_weight = true, true, 0/0 places(0, 1, 0)"
        " it.position_weight = 1"); // isn't remembered
    ExpectScripts({{"return misses(0, 1, 0) < 0.01", "true"}});
    run("it.max_iterations = 0");
    ExpectScripts({{"places(0, 1, 0)", "0.00,0.00,0.00 1.00,0.00,0.00 2.00,0.00,0.00 3.00,0.00,0.00"}});
}

TEST_F(BoneConstraintTest, KeepTheirLengthWhileTheyAreFadedIn) {
    for (const char *links : {"1", "2", "5"}) {
        run(std::string("arm(") + links + ") object.rotation = Vec4:Set(20, 40, 60, 0)");
        for (const char *influence : {"0", "0.25", "0.5", "0.75", "1"}) {
            std::string code = std::string("return (function() reach.influence = ") + influence +
                               " local _, grown = misses(-1, 0.1, 0.2) return grown < 1e-5 or grown end)()";
            EXPECT_EQ(RunScript(lvm->state, code), "true") << links << ' ' << influence;
        }
    }
}

TEST_F(BoneConstraintTest, ReachAsTheySay) {
    run("arm(2)");
    ExpectScripts({
        {"return (function() it.position_weight = 0 return places(0, 2, 0) end)()",
         "0.00,0.00,0.00 1.00,0.00,0.00 2.00,0.00,0.00 3.00,0.00,0.00"},
        {"return (function() it.position_weight, it.weight_nlerp = 0.5, true return places(0, 2, 0) end)()",
         "0.00,0.00,0.00 0.71,0.71,0.00 1.41,1.41,0.00 2.12,2.12,0.00"},
        // The forearm lies as the target does, and the upper arm brings it there.
        {"return (function() it.position_weight, it.rotation_weight = 1, 1 return places(0, 1, 0) end)()",
         "0.00,0.00,0.00 -0.71,0.71,0.00 0.29,0.71,0.00 1.29,0.71,0.00"},
        {"return (function() it.rotation_weight, it.joint_rotations, it.stretch_node = 0, false, true return places(0, 2, 0) end)()",
         "0.00,0.00,0.00 0.00,1.00,0.00 0.00,2.00,0.00 1.00,2.00,0.00"},
        {"return (function() it.joint_rotations, it.rotate_node, it.align_node = true, true, true return places(0, 2, 0) end)()",
         "0.00,0.00,0.00 0.00,1.00,0.00 0.00,2.00,0.00 1.00,2.00,0.00"},
        {"return (function() reach.influence = 0 return places(0, 2, 0) end)()",
         "0.00,0.00,0.00 1.00,0.00,0.00 2.00,0.00,0.00 3.00,0.00,0.00"},
        {"return (function() reach.influence, it.target = 1, 5 return places(0, 2, 0) end)()",
         "0.00,0.00,0.00 1.00,0.00,0.00 2.00,0.00,0.00 3.00,0.00,0.00"},
        {"hand.flags", "131074"},
        // No place in the world leads to one in an object without extent.
        {"return (function() it.target, object.scale = goal.uid, Vec3:Set(0, 0, 0) return places(0, 2, 0) end)()",
         "0.00,0.00,0.00 1.00,0.00,0.00 2.00,0.00,0.00 3.00,0.00,0.00"},
    });
}

TEST_F(BoneConstraintTest, BonesFollowThoseAboveThem) {
    run(R"(arm(2) reach.enabled = false
        local cst = mesh:GetBoneAt(1):AddConstraint('up', Constraint.ConstraintType.kOffsetLocation)
        cst.enabled, up = true, cst.data.offset_location
        up.offset = Vec3:Set(0, 0, 1))");
    ExpectScripts({
        {"places(0, 2, 0)", "0.00,0.00,0.00 1.00,0.00,1.00 2.00,0.00,1.00 3.00,0.00,1.00"},
        {"hand:GetConstraintAt(0).part_index..hand.constraint_count..mesh:GetBoneAt(0).constraint_count",
         "210"},
        // In the world the object's scale counts, and mirrored objects stay as they are.
        {"return (function() object.scale = Vec3:Set(2, 2, 2) return places(0, 2, 0) end)()",
         "0.00,0.00,0.00 1.00,0.00,0.50 2.00,0.00,0.50 3.00,0.00,0.50"},
        {"return (function() object.scale = Vec3:Set(-1, -1, -1) return places(0, 2, 0) end)()",
         "0.00,0.00,0.00 1.00,0.00,-1.00 2.00,0.00,-1.00 3.00,0.00,-1.00"},
        // Also where a kind turns its axes round.
        {"return (function() same = mesh:GetBoneAt(1):AddConstraint('same', Constraint.ConstraintType.kClampScale)"
         " same.enabled = true places(0, 2, 0) local axes = mesh:GetBoneAt(1).pose_matrix"
         " return ('%.2f %.2f %.2f'):format(axes.r0.x, axes.r1.y, axes.r2.z) end)()",
         "1.00 1.00 1.00"},
        {"mesh:GetBoneAt(1):RemoveConstraint(same)", "true"},
        {"return (function() up.local_space = true return places(0, 2, 0) end)()",
         "0.00,0.00,0.00 1.00,0.00,1.00 2.00,0.00,1.00 3.00,0.00,1.00"},
        // Once more after the chain has bent, and not twice.
        {"return (function() object.scale, reach.enabled = Vec3:Set(1, 1, 1), true return places(0, 2, 0) end)()",
         "0.00,0.00,0.00 0.00,1.00,1.00 0.00,2.00,1.00 0.00,3.00,1.00"},
    });
    // Whatever the order of the skeleton's joints.
    run(R"(Lib:AddAsset('backwards', Asset.AssetType.kSkeleton)
        local skeleton = Skeleton.New('backwards')
        skeleton:AllocJoints(3)
        for i = 0, 2 do skeleton:SetJoint(i, 'joint'..i, i < 2 and i + 1 or -1, at(2 - i, 0, 0)) end
        back = scn:AddSkeletalMesh('back')
        back:SetSkeleton(skeleton)
        local cst = back:GetBoneAt(2):AddConstraint('up', Constraint.ConstraintType.kOffsetLocation)
        cst.enabled, cst.data.offset_location.offset = true, Vec3:Set(0, 0, 1)
        back:UpdatePose(false))");
    ExpectScripts({{"back:GetBoneAt(0).pose_matrix.r3.z..back:GetBoneAt(1).pose_matrix.r3.z", "11"}});
    // The hand of the copy reaches for what the hand of the original does.
    run("copy = object:Duplicate(7806).data.skeletalmesh");
    ExpectScripts({
        {"copy:GetBoneAt(2):GetConstraint('reach').data.inverse_kinematics.target == goal.uid", "true"},
        {"copy:GetBoneAt(1):GetConstraint('up').data.offset_location.offset.z", "1"},
        {"object:Duplicate(2).data.skeletalmesh:GetBoneAt(1).constraint_count", "0"},
        {"return (function() mesh:SetSkeleton(nil) return pcall(function() return up.offset end) end)()",
         "false"},
    });
    // No text can make a skeleton without a name, nor what its bones have. The log says so once.
    run(R"(local skeleton = Skeleton.New(nil)
        skeleton:AllocJoints(1)
        skeleton:SetJoint(0, 'head', -1, at(0, 0, 0))
        back:SetSkeleton(skeleton)
        back:GetBoneAt(0):AddConstraint('up', 0)
        back:GetBoneAt(0):AddPhysics())");
    ExpectScripts({{"for _ = 1, 9 do copy = back.object:Duplicate(65535) end "
                    "return copy.data.skeletalmesh.bone_count",
                    "0"}});
    std::string log(StreamView(log_stream));
    EXPECT_NE(log.find("Duplicate leaves out"), log.npos);
    EXPECT_EQ(log.find("Duplicate leaves out"), log.rfind("Duplicate leaves out"));
}
