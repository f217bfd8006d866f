-- Makes a fresh record of each class and shows it, for the values that members have at first. What a record consists
-- of is looked at with it: a mesh shows its geometry, a constraint the settings of its kind.
local function kinds(group)
    local values = {}
    for name in pairs(getmetatable(group)[".get"]) do values[#values + 1] = group[name] end
    table.sort(values)
    return ipairs(values)
end

App.profile = math.random(1e6) -- the driver decides: what differs has no first value
for name in pairs(getmetatable(TUVO)[".get"]) do see(TUVO[name]) end

for _, name in ipairs{"Scene", "Mesh", "Material", "PhysicMaterial", "SoundBuffer", "VideoBuffer", "Skeleton", "Script",
                      "Track", "Utility", "Entity", "Fracture", "ParticleNetwork", "Path", "Armature", "Controller"} do
    see(_G[name].New(name))
end
for _, kind in kinds(Texture.TextureType) do see(Texture.New("picture", kind)) end
for _, kind in kinds(AudioEffect.EffectType) do see(AudioEffect.New("hall", kind)) end
for _, kind in kinds(Shader.ShaderType) do see(Shader.New("plain", kind)) end
local band = Texture.New("band", Texture.TextureType.kColorBand).data.colorband
band:AddColorKey(1, 0, Vec4:Zero())
see(band:GetColorKeyAt(0))
see(Lib:AddAsset("plate", Asset.AssetType.kMesh)) see(Socket:Create(true))
see(Cubemap.New("sky", 0)) see(AudioFilter.New("dull", 0)) see(Pose.New())

-- What stands in scenes
local scene = see(Scene.New("level"))
local solid = scene:AddEmpty("solid"):AddPhysics() -- without a size; regions and energy fields begin with one
for _, kind in kinds(Collider.CollisionBounds) do see(solid:AddCollider("shape", kind)) end
for name, kind in pairs{Empty = false, Camera = 0, StaticMesh = false, DynamicMesh = false, SkeletalMesh = false,
                        Occluder = false, Text = false, Route = false, SoundSource = 0, ParticleSystem = 0,
                        EnergyField = 0, Probe = 0, LightSource = LightSource.LightType.kLamp} do
    see(kind and scene["Add" .. name](scene, name, kind) or scene["Add" .. name](scene, name))
end
for _, kind in kinds(Ray.RayType) do see(scene:AddRay("ray", kind)) end
for _, kind in kinds(Object.ObjectType) do see(scene:AddObject("thing", kind, 0)) end
see(scene:AddRenderLayer("layer", 1)) see(scene:AddSoundGroup("choir")) see(scene:AddAudioPreset("loud", 0))
see(scene:AddVariable("score", Variable.VariableType.kFloat))
local grid = see(scene:AddObjectGroup("rocks"):AddGrid())
grid:AllocObjectCell(0, 1, 1)
see(grid:GetObjectCellAt(IVec3:Set(0, 0, 0), true))
see(scene:AddCamera("film", 0):AddFrameBuffer())
see(scene:AddDynamicMesh("face"):AddMorphTarget("smile"))
see(scene:AddObject("road", Object.ObjectType.kRoute, Route.RouteType.kPathfinding))
local thing = scene:AddEmpty("thing")
see(thing:AddSensor("eyes"))
see(thing.handler:AddThread("main"))
for _, kind in kinds(Constraint.ConstraintType) do see(thing:AddConstraint("rule", kind)) end
local skeleton = Skeleton.New("arm")
skeleton:AllocJoints(1)
skeleton:SetJoint(0, "elbow", -1, Mat4:Identity())
local arm = scene:AddSkeletalMesh("arm")
arm:SetSkeleton(skeleton)
see(arm:GetBoneAt(0))

-- Bodies
local world = see(App:AddPhysics())
see(world:AddCollisionLayer("solid", 1)) see(world:AddRaycast())
local body = see(thing:AddPhysics())
local rigid = see(body:AddRigidBody())
for _, kind in kinds(RigidConstraint.RigidConstraintType) do see(rigid:AddConstraint("joint", kind)) end
local soft = see(scene:AddDynamicMesh("cloth").object:AddPhysics():AddSoftBody())
for _, kind in kinds(SoftConstraint.SoftConstraintType) do see(soft:AddConstraint("tie", kind)) end
local fracture = Fracture.New("stone")
for _, kind in kinds(Fracture.FractureType) do
    fracture.fracture_type = kind
    see(fracture)
end
Fracture.AllocSlices(fracture, 1) Fracture.AllocChunks(fracture, 1)
see(Fracture.GetSlice(fracture, 0)) see(Fracture.GetChunk(fracture, 0))

-- Walkers' ways
local navigation = see(scene:AddNavigation())
see(navigation:AddAbility("walk", 1)) see(navigation:AddObstacle("crate", Vec3:Zero(), 1, 1, 1))
local map = see(navigation:AddMap("ground", 1))
see(map:AddZone("mud", 1, 1)) see(map:AddConnection("ladder", Vec3:Zero(), Vec3:One(), 1, true, 1))

-- Motion
local curve = Track.New("bend").curve
curve:AddKeyframe(1, 0, 0, Bez3:Set(0, 0, 0, 0, 0, 0), 0, 0, 0)
see(curve:GetKeyframeAt(0))
local animation = thing.animation
local action = see(animation:AddAction("step"))
see(action:AddChannel("x", "this.location.x", Variable.VariableType.kFloat))
see(animation:AddActionController("driver"))
local layer = see(Controller.New("moves"):AddActionLayer("legs"))
for _, kind in kinds(ActionClip.ClipType) do see(layer:AddActionClip("walk", kind)) end
see(layer:AddClipGroup("all")) see(layer:AddTransition("stop")) see(layer:AddComment("why", Vec4:Zero()))
local folder = see(see(animation:AddSequence("show")):AddStripFolder("act"))
see(folder:AddStripSection("scene"))
for _, kind in kinds(StripGroup.StripGroupType) do see(see(folder:AddStripGroup("strips", kind)):AddStrip("strip")) end

-- Particles
local emitter = see(ParticleNetwork.New("smoke"):AddParticleEmitter("emitter"))
for _, kind in kinds(ParticleEmitter.EmissionType) do
    emitter:SetEmissionType(kind)
    see(emitter)
end
for _, kind in kinds(ParticleModifier.ParticleModifierType) do
    local data = see(emitter:AddParticleModifier("modifier", kind)).data
    for member in pairs(getmetatable(data)[".get"]) do
        local settings = member ~= "type" and data[member]
        for name in pairs(settings and getmetatable(settings)[".get"] or {}) do
            local distribution = settings[name]
            if userdata_type(distribution):find("Distribution") then
                for _, kind in kinds(Distribution.DistributionType) do
                    distribution.type = kind
                    see(distribution)
                end
            end
        end
    end
end

-- Code as nodes
local tree = see(Utility.New("tool"):UseNodes(true))
see(tree:AddNodeGroup("group"))
local block = see(tree:AddNodeBlock("math", "add"))
see(block:AddLink("next")) see(block:AddPlug("a", 102)) see(block:AddInput("b", 102)) see(block:AddOutput("c", 102))
App:RemovePhysics()

-- The first come about only while a game plays, or with a mesh's data; the others are plain values.
return {"Actor", "Shard", "Vertex", "Weight", "ivec2", "hsv", "mat2", "mat3", "rect4"}
