-- What makers do to a project and save. The global "deed" names one.
local kinds = Asset.AssetType

local function meshes(change)
    for _, uid in ipairs{11, 12} do change(Lib:GetMesh(uid).geometry) end
end
local function all_assets(visit)
    for name in pairs(getmetatable(kinds)[".get"]) do
        for i = 0, Lib:GetAssetCount(kinds[name]) - 1 do visit(Lib:GetAssetAt(kinds[name], i)) end
    end
end

local deeds = {
    layout = function()
        meshes(function(geo)
            geo.vertexconfig.color_layer, geo.vertexconfig.weights = 0, false
            geo:UpdateVertexConfig()
        end)
        return Lib:Save()
    end,
    shape = function()
        meshes(function(geo)
            geo:Cleanup()
            geo:AllocVertexArray(3, false, false, true, 2, false, 0)
            geo:AllocPrimitives(1, 3)
            geo:SetPrimitive(0, "all", 4, 3)
            geo.element_array = {0, 1, 2}
            geo.vertex_array = geo.vertex_array
        end)
        return Lib:Save()
    end,
    picture = function()
        for _, uid in ipairs{21, 22} do
            local tex = Lib:GetTexture(uid)
            tex.sampler:Reload()
            tex.texmap:Resize(3, 3, 0)
        end
        return Lib:Save()
    end,
    scene = function()
        Lib:GetScene("main"):AddEmpty("more@999")
        local script = Lib:GetScript(51)
        script.source:Append("-- more\n", 0)
        script:Build()
        App.startup_scene = 2
        return Lib:Save()
    end,
    compile = function()
        all_assets(function(asset) Lib:GetAsset(asset.name, -1) end)
        Lib:GetScene(1) Lib:GetMesh(11) Lib:GetTexture(21) Lib:GetShader(31)
        Lib.precompile = true
        return Lib:Save()
    end,
    rename = function()
        local names = {}
        all_assets(function(asset) names[#names + 1] = asset end)
        for _, asset in ipairs(names) do asset.name = "other/" .. asset.name end
    end,
    folder = function() return Lib:RenameDir("meshes", "models/all") end,
    shards = function()
        for uid = 18, 19 do Lib:GetFracture(uid):SetChunkOptions(0, 4) end
        Lib:GetFracture(17):ClearChunks()
        return Lib:Save()
    end,
    sounds = function()
        Lib:GetSoundBuffer(93).stream:Append("more", 0)
        Lib:GetVideoBuffer(201).stream:Append("more", 0)
        Lib:GetAudioEffect(221):SetType(3)
        return Lib:Save()
    end,
    grid = function()
        local group = Lib:GetScene("main"):GetObjectGroup("rocks")
        for i = 0, 4 do
            local rock = Lib:GetScene("main"):AddEmpty("stone" .. i .. "@" .. 900 + i)
            rock.visible, rock.location = true, Vec3:Set(i * 5, 0, 0)
            rock:Update(false, true)
            group:AddObject(rock)
        end
        group.grid:Build(0, group.grid.cell_size) -- which takes in what has got no file yet
        Lib:Save() -- an object that gets none at all stays in its scene, so fewer files don't mean less
    end,
    copy = function()
        local assets = {}
        all_assets(function(asset) assets[#assets + 1] = asset end)
        local done = true
        for _, asset in ipairs(assets) do done = Asset.Duplicate(asset) ~= 0 and done end
        return done
    end,
    remove = function()
        return Lib:RemoveDir("shards") and Lib:RemoveAsset("bones/lower", kinds.kArmature)
    end,
}
result = deeds[deed]()
print("gave " .. tostring(result))
