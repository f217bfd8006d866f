#include "tests/scene_fixture.h"

// While an asset is missing or broken, whoever names it can be loaded and saved, and still names it.
struct MissingTest : SceneDrawTest {
    MissingTest() {
        run(R"(
            function add(name, kind) return Lib:AddAsset(name, Asset.AssetType[kind]) end
            add('walk@11', 'kScript')
            local walk = Script.New('walk')
            walk.source:SetData('speed = 1.5 pace = "slow" way = Vec3:Set(1,2,3) function OnUpdate() end', 0)
            walk:Build()
            add('next@12', 'kScene') Scene.New('next').active = true
            local brick = new('brick', 1, 1, 1, 4, 0, '\51\0\0\255')
            red:AddSamplerSlot() red:SetTexture(0, brick)
            tinted = material('tinted', shader('tint', 'uniform vec3 tint; void main() {gl_FragColor=vec4(tint,1.0);}'))
            tinted:SetVariableVec3('tint', Vec3:Set(.25, .5, .75))
            a = shape('a', 0, 0, red)
            shape('b', .5, .5, green)
            a.object.handler:AddThread('main'):SetScript(walk)
            a.object.handler:GetThread('walk'):SetVariableFloat('speed', 7)
            layer:SetMaterial(tinted)
            add('ice', 'kPhysicMaterial') PhysicMaterial.New('ice')
            local floor = a.object:AddPhysics():AddCollider('floor', 5)
            floor:SetGeometry('square')
            floor:SetPhysicMaterial(0, Lib:GetPhysicMaterial('ice'))
            scn:AddSubScene() scn:SetSubScene(0, Lib:GetAsset('next', Asset.AssetType.kScene), true))");
        for (const char *name : {"level", "next"}) save(name, AssetType::kScene);
        for (const char *name : {"red", "green", "tinted"}) save(name, AssetType::kMaterial);
        for (const char *name : {"red", "green", "tint"}) save(name, AssetType::kShader);
        save("brick", AssetType::kTexture);
        save("square", AssetType::kMesh);
        save("walk", AssetType::kScript);
        save("ice", AssetType::kPhysicMaterial);
    }
    static void save(const char *name, AssetType type) {
        EXPECT_TRUE(AssetSave(LibFindAsset(name, type))) << name;
    }

    // The texts of those that name others, once loaded and saved.
    std::string resave() {
        reopen();
        run("App = {}"); // without a World
        std::string texts;
        for (auto [name, type] :
             {std::pair("level", AssetType::kScene), std::pair("red", AssetType::kMaterial),
              std::pair("tinted", AssetType::kMaterial)}) {
            Asset *asset = lib_get_asset(name, type);
            save(name, type);
            texts += read(AssetFileName(*asset));
        }
        return texts;
    }
};

TEST_F(MissingTest, ReferencesOutlastTheAbsenceOfTheirAssets) {
    const std::string whole = resave();
    EXPECT_NE(whole.find("var._float=7"), whole.npos) << whole;
    std::vector<std::string> files;
    for (auto [name, type] : {std::pair("next", AssetType::kScene), std::pair("green", AssetType::kMaterial),
                              std::pair("tint", AssetType::kShader), std::pair("brick", AssetType::kTexture),
                              std::pair("square", AssetType::kMesh), std::pair("walk", AssetType::kScript),
                              std::pair("ice", AssetType::kPhysicMaterial)}) {
        files.push_back(AssetFileName(*LibFindAsset(name, type)));
    }
    for (const std::string &file : files) {
        std::string content = read(file);
        std::filesystem::remove(file);
        EXPECT_EQ(resave(), whole) << file << " is missing";
        write(file, "error('broken')");
        EXPECT_EQ(resave(), whole) << file << " is broken";
        write(file, content);
        EXPECT_EQ(resave(), whole) << file << " is back";
    }
}
