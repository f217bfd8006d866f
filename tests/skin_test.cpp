// Skinned meshes in a real window.
#include "objs/object/tuvo_objectshape.h"
#include "objs/scene/tuvo_sceneray.h"
#include "tests/skeleton_fixture.h"
#include "tests/written.h"

using testing::HasSubstr;

TEST_F(SkeletonTest, BendsWithItsBones) {
    const std::pair<const char *, const char *> cases[] = {
        {"a = limb('a', -.75, .75, red) still = scn:AddStaticMesh('still') still:AddLOD() still:SetMesh(0, arm)"
         " still:SetMaterial(0, 1, 0, green) still.object.renderlayer_mask, still.object.visible = 1, true"
         " still.object.basis_matrix = at(-.25, -.75)",
         "rr../..../..../.gg."},
        {"bend(a, 'elbow', -1)", "r.../r.../..../.gg."},
        {"bend(a, 'shoulder', 1)", "rr../..../..../.gg."},
        {"a:GetBone('shoulder').location.x = .5", ".rr./..../..../.gg."},
        // What hangs from a bone stays where it is, and follows from then on.
        {"s = shape('s', .75, .75, green).object s:Update(false, false) s:Attach(a.object, a:GetBone('elbow'))",
         ".rrg/..../..../.gg."},
        {"bend(a, 'elbow', -2)", ".r../.r../.g../.gg."},
        {"s:Detach()", ".r../.r../.g../.gg."},
        {"bend(a, 'elbow', -1)", ".rr./..../.g../.gg."},
        {"a:SetBindPose()", "rr../..../.g../.gg."},
        {"a:SetSkeleton(nil)", "..../..../.g../.gg."},
    };
    for (auto [code, picture] : cases) EXPECT_EQ(draw_after(code), picture) << code << log();
}

TEST_F(SkeletonTest, LooksTheSameOnceItIsLoadedAgain) {
    draw_after("a = limb('a', -.75, .75, red) bend(a, 'elbow', -1)");
    run("s = shape('s', .75, .75, green).object s:Update(false, false) s:Attach(a.object, a:GetBone('elbow'))");
    const std::string picture = draw();
    EXPECT_EQ(picture, "r..g/r.../..../....");
    save_all();
    load();
    EXPECT_EQ(draw(), picture) << log();

    // A copy bends its own way, and what hangs from its bones is its own.
    run("a = scn:GetObject('a').data.skeletalmesh b = a.object:Duplicate(7806) b.location = Vec3:Set(-.25, .25, 0)"
        "b = b.data.skeletalmesh b:GetBone('elbow').rotation = Vec4:Set(0, 0, 0, 1)");
    EXPECT_EQ(draw(), "r..g/rrr./..../....");
}

TEST_F(SkeletonTest, NothingIsLostWhileAssetsAreMissing) {
    run("a = limb('a', -.75, .75, red) bone = a:GetBone('elbow') bone.flags = -131072 bone.rotation = Vec4:Set(0, 0, 190, 0)"
        "bone.selected = true s = shape('s', .75, .75, green).object s:Attach(a.object, bone)");
    draw();
    save_all();
    auto resave = [&] {
        load();
        draw();
        save("level", AssetType::kScene);
        return read("level@7.scn");
    };
    const std::string whole = resave();
    EXPECT_THAT(whole, HasSubstr("bon.flags=-131072\nbon.basis_matrix="));
    for (const char *file : {"bones@32.skl", "arm@31.msh"}) {
        const std::string content = read(file);
        std::filesystem::remove(file);
        EXPECT_EQ(resave(), whole) << file << " is missing";
        write(file, "error('broken')");
        EXPECT_EQ(resave(), whole) << file << " is broken";
        write(file, content);
        EXPECT_EQ(resave(), whole) << file << " is back";
    }
    // One that was exported anew with fewer joints.
    run("skl = Lib:GetSkeleton('bones') skl:AllocJoints(1) skl:SetJoint(0, 'shoulder', -1, Mat4:Identity())");
    save("bones", AssetType::kSkeleton);
    EXPECT_EQ(resave(), whole);
}
