#include "objs/object/tuvo_objectgroup.h"
#include "tests/scene_fixture.h"
#include "tests/script.h"

struct ObjectGroupTest : SceneTest {
    ObjectGroupTest() {
        run(R"(for name in ('abcd'):gmatch('.') do _G[name] = scn:AddEmpty(name) end
               rocks, trees = scn:AddObjectGroup('Rocks@42'), scn:AddObjectGroup('Trees2')
               function names(group)
                   local text = ''
                   for i = 0, group.object_count - 1 do text = text .. group:GetObjectAt(i).name end
                   return text
               end
               function add(group, ...) for _, object in ipairs{...} do group:AddObject(object) end end)");
    }
    static std::string get(const std::string &code) { return RunForAll(lvm->state, code); }
};

TEST_F(ObjectGroupTest, HoldsAnObjectOfItsSceneOnce) {
    EXPECT_EQ(get("add(rocks, a, b, c) return names(rocks)"), "abc");
    EXPECT_EQ(get("return trees:AddObject(a), names(rocks), names(trees), a.group.name"), "true cb a Trees2");
    EXPECT_EQ(get("return rocks:AddObject(c), names(rocks)"), "true bc") << "comes last again";
    EXPECT_EQ(get("return rocks:AddObject(nil), rocks:RemoveObject(a), rocks:RemoveObjectAt(2)"),
              "false false false");
    run("Lib:AddAsset('other',Asset.AssetType.kScene) other = Scene.New('other') e = other:AddEmpty('e')");
    EXPECT_EQ(get("return rocks:AddObject(e), e.group"), "false nil");
    EXPECT_EQ(get("return b:MoveToScene(scn), b.group.name, names(rocks)"), "true Rocks bc");
    EXPECT_EQ(get("return b:MoveToScene(other), b.group, names(rocks)"), "true nil c")
        << "an object leaves the group with the scene";
    run("scn:RemoveObject(c, false)");
    SceneFlush(scene);
    EXPECT_EQ(get("return names(rocks) == '', rocks:RemoveObjectAt(-1)"), "true true");
    EXPECT_EQ(get("return scn:RemoveObjectGroup(trees), a.group, scn.objectgroup_count"), "true nil 1");
}

TEST_F(ObjectGroupTest, FindsShowsAndNamesItsMembers) {
    run("add(rocks, a, b, c) b.name = 'x' c.name = 'x'");
    EXPECT_EQ(get("return rocks:GetObject('a').name, rocks:GetObject('d'), rocks:GetObject(nil), "
                  "rocks:GetObjectIndex(c), rocks:GetObjectIndex(d), rocks:GetObjectAt(65537).uid == b.uid"),
              "a nil nil 2 -1 true");
    EXPECT_EQ(get("rocks:SelectAll() return rocks:IsSelected(), b.selected, d.selected, trees:IsVisible()"),
              "true true false true");
    EXPECT_EQ(get("a.selected = false local before = rocks:IsSelected() scn:RemoveObject(a, false) "
                  "return before, rocks:IsSelected()"),
              "false true");
    run("trees.name = 'Rocks'");
    EXPECT_EQ(get("return trees.name, rocks.uid, scn:GetObjectGroup('42').name"), "Rocks0 42 Rocks");
}

TEST_F(ObjectGroupTest, ComesBackWithItsSceneAndItsCopies) {
    run(R"(rocks.name = 'odd "@" name' rocks.color = Vec4:Set(1, 0.5, 0, 1) add(rocks, a, b, c)
           copy = a:Duplicate(128 + 1))");
    EXPECT_EQ(get("return copy.group.uid == 42, names(rocks) == 'abc' .. copy.name"), "true true");
    run("scn:RemoveObject(copy, false)");
    ASSERT_TRUE(AssetSave(scene->asset)) << log();
    ASSERT_EQ(SceneFree(scene), nullptr);
    EXPECT_EQ(
        get("scn = Lib:GetScene('level') rocks = scn:GetObjectGroup('42') return rocks.name, rocks.color.y, names(rocks)"),
        "odd \"@\" name 0.5 cba");
}
