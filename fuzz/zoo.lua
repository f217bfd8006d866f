-- Makes a small project with a record of every kind that can be made: what is mutated, called and saved.
-- Run as the ".conf" of an empty folder, which is a playing project then.
local kinds = Asset.AssetType
local function new(kind, name, uid, ...)
    Lib:AddAsset(name .. "@" .. uid, kinds["k" .. kind])
    return _G[kind].New(name, ...)
end
local function set(stream, text) Stream.SetData(stream, text, #text) end
local function u32(...)
    local bytes = {}
    for _, n in ipairs{...} do
        for place = 0, 3 do bytes[#bytes + 1] = string.char(math.floor(n / 256 ^ place) % 256) end
    end
    return table.concat(bytes)
end

local function mesh(name, uid, size)
    local geo = new("Mesh", name, uid).geometry
    geo:AllocVertexArray(8, true, true, true, 2, true, 2)
    geo:AllocWeights(4)
    geo:AllocPrimitives(2, 12)
    geo:SetPrimitive(0, "front", 4, 6)
    geo:SetPrimitive(1, "back", 4, 6)
    geo.element_array = {0, 1, 2, 0, 2, 3, 4, 6, 5, 4, 7, 6}
    local vertices = geo.vertex_array
    for i, v in ipairs(vertices) do
        local corner = (i - 1) % 4
        local x, y = corner % 3 == 0 and -size or size, corner < 2 and -size or size
        v.position = Vec3:Set(x, y, i > 4 and -size or 0)
        v.normal = Vec3:Set(0, 0, i > 4 and -1 or 1)
        v.texcoord0 = Vec2:Set(corner % 3 == 0 and 0 or 1, corner < 2 and 0 or 1)
        v.color0 = Vec4:Set(i / 8, 1 - i / 8, 0.5, 1)
        v.weight_index, v.weight_count = i % 4, 1
    end
    geo.vertex_array = vertices
    geo:CalculateTangents(0, false)
    geo:BuildVertexData()
    geo:CalculateLocalBounds()
    geo:BuildTriangleEdges()
    return name
end

local function texture(name, uid, kind, width, height, channels, options, pixels)
    local tex = new("Texture", name, uid, kind)
    local map = tex.texmap
    map.width, map.height, map.byte, map.options = width, height, channels, options
    Texmap.SetData(map, pixels, #pixels)
    tex.sampler.filter_min = 5
    return tex
end

mesh("meshes/plate", 11, 1)
mesh("meshes/small", 12, 0.5)
local wood = texture("textures/wood", 21, 1, 4, 4, 4, 0, ("abcdefgh"):rep(8))
wood:AddMipmap()
wood:SetMipmap(0, texture("textures/wood1", 22, 1, 2, 2, 4, 0, ("ABCD"):rep(4)))
local stored = "\171KTX 11\187\r\n\26\n"
    .. u32(0x04030201, 0x1401, 1, 0x1908, 0x8058, 0x1908, 4, 4, 0, 0, 1, 2, 4)
    .. "text" .. u32(64) .. ("wxyz"):rep(16) .. u32(16) .. ("WXYZ"):rep(4)
texture("textures/stored", 23, 1, 4, 4, 7, 0, stored)
texture("textures/numbers", 24, 1, 4, 1, 4, 8, ("\0\0\128\63"):rep(16)):SetUsage(1)

local shader = new("Shader", "shaders/plain", 31, 1)
local vertex, fragment = [[
uniform mat4 gfx_ModelViewProjectionMatrix;
attribute vec3 POSITION; attribute vec2 TEXCOORD0; varying vec2 place;
void main() { place = TEXCOORD0; gl_Position = gfx_ModelViewProjectionMatrix * vec4(POSITION, 1.0); }
]], [[
uniform sampler2D SAMPLER0; uniform vec3 tone; uniform float gloss; varying vec2 place;
void main() { gl_FragColor = vec4(texture2D(SAMPLER0, place).rgb * tone + gloss, 1.0); }
]]
for _, stream in ipairs{shader.vertex_code, shader.vertex_shader} do set(stream, vertex) end
for _, stream in ipairs{shader.fragment_code, shader.fragment_shader} do set(stream, fragment) end
Shader.AddVariable(shader, "tone", 118)
Shader.AddVariable(shader, "gloss", 102)
shader:Build()
for i, name in ipairs{"materials/wood", "materials/stored"} do
    local mtl = new("Material", name, 40 + i)
    mtl:SetShader(shader)
    mtl:AddSamplerSlot()
    mtl:SetTexture(0, Lib:GetTexture(20 + i * i)) -- 21 and 24: the second is a buffer
    if i == 2 then mtl:SetTexture(0, Lib:GetTexture(23)) end
    mtl:SetVariableVec3("tone", Vec3:Set(1, 0.8, 0.6))
    mtl:SetVariableFloat("gloss", 0.1)
end

local turn = new("Script", "scripts/turn", 51)
set(turn.source, [[
speed = 10 name = "turn" axis = Vec3:Set(0, 0, 1) is_on = true
function OnCreate() born = App.stats.frame end
function OnUpdate() this.rotation.z = this.rotation.z + speed / 60 end
function OnDestroy() speed = 0 end
]])
turn:Build()
set(new("Utility", "scripts/tool", 52).source, "return 1")

local lamp = new("Entity", "entities/lamp", 61)
set(lamp.object, [[
local obj=scn:AddObject("Lamp@10",7629164,2)
obj.data.lightsource.color=Vec4:Set(1,1,1,1)
obj.basis_matrix=Mat4:Set(1,0,0,0,0,1,0,0,0,0,1,0,9,9,9,1)
obj=scn:AddObject("Shade@110",7368037,0)
obj:Attach(scn:GetObject(10),nil)
]])
lamp:SetThumbnail(("rgb"):rep(16), 4, 4, 3)

local annexe = new("Scene", "annexe", 2)
annexe.active, annexe.visible = true, true
annexe:AddEmpty("door@201")

local scn = new("Scene", "main", 1)
scn.active, scn.visible, scn.renderlayer_mask = true, true, 3
scn:AddVariable("score", 102)
local eye = scn:AddCamera("eye@101", 1)
eye.object.location = Vec3:Set(0, 0, 6)
eye.object.scale, eye.object.visible = Vec3:Set(1, 1, 1), true
eye.object:Update(true, true)
for i, name in ipairs{"things@71", "more@72"} do
    local layer = scn:AddRenderLayer(name, i)
    layer:SetCamera(eye)
end
local parent
for i = 0, 5 do
    local thing = scn:AddStaticMesh("thing" .. i .. "@" .. 110 + i)
    thing:AddLOD()
    thing:SetMesh(0, Lib:GetMesh(11 + i % 2))
    thing:SetMaterial(0, 1, 0, Lib:GetMaterial(41 + i % 2))
    thing:SetMaterial(0, 1, 1, Lib:GetMaterial(42 - i % 2))
    local obj = thing.object
    obj.renderlayer_mask, obj.visible, obj.scale = 1 + i % 2, true, Vec3:Set(1, 1, 1)
    obj.location = Vec3:Set(i % 3 - 1, i / 3 - 1, 0)
    obj:AddVariable("label", 102)
    obj.handler:AddThread("turn@" .. 300 + i):SetScript(turn)
    if i % 3 == 2 then obj:Attach(parent, nil) end
    obj:Update(true, true)
    parent = obj
end
scn:AddLightSource("sun@120", 0)
scn:AddSubScene()
scn:SetSubScene(0, Lib:GetAsset("annexe", kinds.kScene), true)

-- A closed box, with all side files that meshes have: what breaks, what walkers walk on.
local function box(name, uid, size, height)
    local geo = new("Mesh", name, uid).geometry
    geo:AllocVertexArray(24, true, false, true, 1, false, 0)
    geo:AllocWeights(2)
    for i, weight in ipairs(geo.weight_array) do weight.joint_index, weight.influence = i - 1, 1 end
    geo:AllocPrimitives(1, 36)
    geo:SetPrimitive(0, "all", 4, 36)
    local vertices, elements = geo.vertex_array, {}
    for face = 0, 5 do
        local axis, side = math.floor(face / 2), face % 2 * 2 - 1
        for corner = 0, 3 do
            local u, v = corner % 2 * 2 - 1, corner < 2 and -side or side
            local place = {[axis] = side, [(axis + 1) % 3] = u, [(axis + 2) % 3] = v}
            local vertex = vertices[face * 4 + corner + 1]
            vertex.position = Vec3:Set(place[0] * size, place[1] * size, place[2] * (height or size))
            vertex.texcoord0 = Vec2:Set((u + 1) / 2, (v + 1) / 2)
            vertex.weight_index, vertex.weight_count = place[0] > 0 and 1 or 0, 1
        end
        for _, corner in ipairs{0, 1, 3, 0, 3, 2} do elements[#elements + 1] = face * 4 + corner end
    end
    geo.element_array = elements
    geo.vertex_array = vertices -- joins equal ones
    geo:CalculateNormals(0)
    geo:BuildVertexData()
    geo:CalculateLocalBounds()
    geo:BuildConvexHull()
    geo:BuildTriangleMesh()
    geo:BuildTriangleEdges()
    geo:BuildReductionData()
    return Lib:GetMesh(uid)
end
local function sorted(constants)
    local names = {}
    for name in pairs(getmetatable(constants)[".get"]) do names[#names + 1] = name end
    table.sort(names, function(a, b) return constants[a] < constants[b] end)
    return ipairs(names)
end
local function add(name, kind, subkind)
    return scn:AddObject(name, Object.ObjectType["k" .. kind], subkind or -1)
end
local function place(object, x, y, z)
    object.visible, object.scale, object.location = true, Vec3:Set(1, 1, 1), Vec3:Set(x, y, z or 0)
    object:Update(true, true)
    return object
end
local function key(curve, uid, time, value)
    local bez = Bez3:Set(time - 0.1, value, time, value, time + 0.1, value)
    curve:AddKeyframe(uid, uid % 9, uid % 4, bez, 0, 0, 0)
end
local function track(name, uid)
    local trk = new("Track", name, uid)
    for i = 0, 8 do key(trk.curve, i + 1, i / 8, i % 3) end
    return trk
end

-- Materials of other kinds of texture
local crate, floor = box("meshes/crate", 13, 0.5), box("meshes/floor", 14, 4, 0.1)
local font = texture("textures/font", 25, 2, 4, 4, 1, 0, ("ink!"):rep(4)).data.font
font.size, font.ascii_start, font.ascii_count, font.tab_spaces = 4, 97, 2, 4
Font.SetData(font, ("\1\0\0\0"):rep(18), 72)
local clip = new("VideoBuffer", "films/clip", 201)
set(clip.stream, film)
clip:BuildInfo()
clip:BuildKeyframeList()
local screen = new("Texture", "textures/screen", 26, 3)
screen.data.video:SetVideoBuffer(clip, 0)
screen.data.video.auto_play, screen.data.video.auto_loop, screen.data.video.speed = true, true, 1
texture("textures/storage", 27, 4, 4, 4, 4, 0, ("abcd"):rep(16))
local band = new("Texture", "textures/band", 28, 5).data.colorband
for i = 1, 3 do band:AddColorKey(i, i / 4, Vec4:Set(i / 3, 0, 1, 1)) end
local vector = new("Texture", "textures/vector", 29, 6).data.colorvector
for i, axis in ipairs{"x", "y", "z", "w"} do
    key(vector["curve_" .. axis], i, 0, i)
    key(vector["curve_" .. axis], 9, 1, 0)
end
new("Texture", "textures/target", 30, 0)
Lib:GetMaterial(42):SetTexture(0, screen)
local sky = new("Cubemap", "textures/sky", 203, 0)
for face = 0, 5 do sky:SetFace(face, Lib:GetTexture(21)) end
local mirror = new("Cubemap", "textures/mirror", 204, 1)
new("Shader", "shaders/painter", 205, 3):SetStorageSize(8, 8, true)

-- Sounds
local click = new("SoundBuffer", "sounds/click", 93)
set(click.stream, tone)
click:BuildInfo()
for type = 0, 2 do new("AudioFilter", "sounds/dull" .. type, 210 + type, type) end
for type = 0, 12 do new("AudioEffect", "sounds/hall" .. type, 220 + type, type) end
local choir = scn:AddSoundGroup("choir@240")
for type = 0, 2 do
    local snd = scn:AddSoundSource("voice" .. type .. "@" .. 241 + type, type)
    place(snd.object, type, 0)
    if type == 1 then snd:EnableStreaming(3, 4) end
    snd:SetSoundBuffer(click)
    snd:SetAudioFilter(Lib:GetAudioFilter(210 + type))
    snd:SetEffectSlotAudioFilter(1, Lib:GetAudioFilter(211))
    snd.effectslot_mask, snd.auto_play, snd.auto_loop, snd.gain, snd.pitch = 3, true, true, 1, 1
    choir:AddSoundSource(snd)
    scn:AddAudioPreset("loud" .. type .. "@" .. 245 + type, type):SaveSnapshot(type == 1)
end
App:UpdateSoundConfig()
Sfx:SetAudioEffect(0, Lib:GetAudioEffect(221))

-- What stands in scenes
local skeleton = new("Skeleton", "bones/arm", 250)
skeleton:AllocJoints(2)
skeleton:SetJoint(0, "shoulder", -1, Mat4:Identity())
skeleton:SetJoint(1, "elbow", 0, Mat4:Identity())
skeleton:SetMesh(crate)
local armature = new("Armature", "bones/lower", 251)
armature:SetSkeleton(skeleton)
armature:SetMask(1, true)
local arm = scn:AddSkeletalMesh("arm@130")
arm:SetSkeleton(skeleton)
arm:SetMaterial(0, 1, 0, Lib:GetMaterial(41))
place(arm.object, 1, 1)
local elbow = arm:GetBone("elbow")
elbow:AddConstraint("follow@260", 1).enabled = true
scn:AddEmpty("hand@131"):Attach(arm.object, elbow)
local face = scn:AddDynamicMesh("face@132")
face:SetMesh(crate)
face:SetMaterial(0, 1, 0, Lib:GetMaterial(42))
for i = 0, 1 do
    local target = face:AddMorphTarget("smile" .. i .. "@" .. 262 + i)
    target:SetMesh(crate)
    target.influence = 0.5
end
place(face.object, -1, 1)
local hill = add("hill@133", "AdaptiveMesh").data.adaptivemesh
hill:SetMesh(crate)
hill:SetMaterial(0, 1, 0, Lib:GetMaterial(41))
place(hill.object, 0, -1)
local wall = scn:AddOccluder("wall@134")
wall:SetMesh(crate)
place(wall.object, 0, 0, -3)
local words = scn:AddText("words@135")
words:SetTexture(Lib:GetTexture(25))
words:SetMaterial(1, Lib:GetMaterial(41))
words.string = "a b\nab"
words:SetCharColor(1, Vec4:Set(1, 0, 0, 1))
words:SetCharOffset(0, Vec2:Set(1, 2))
place(words.object, 0, 1)
for type = 0, 3 do place(scn:AddLightSource("light" .. type .. "@" .. 140 + type, type).object, 0, 0, 2) end
local second = scn:AddCamera("film@145", 0)
local target = second:AddFrameBuffer()
target:SetSize(16, 16, true)
target:SetStorage(true, true, false)
target:SetColorTexture(0, Lib:GetTexture(30), 0)
scn:AddRenderLayer("film@73", 1):SetCamera(second)
for type = 0, 1 do
    local probe = scn:AddProbe("probe" .. type .. "@" .. 146 + type, type)
    place(probe.object, 0, 0, 1)
    if type == 0 then probe:SetCubemap(mirror) else probe:SetTexture(Lib:GetTexture(30)) end
    probe:SetDynamic(true)
    for side = 0, 5 do probe:SetCapture(side, true, 1) end
end
local way = new("Path", "ways/road", 208)
Path.SetData(way, ("\0\0\0\0\0\0\128\63\0\0\0\64"):rep(3), 36)
for type = 0, 1 do place(add("road" .. type .. "@" .. 150 + type, "Route", type), 0, 0) end
scn:GetObject(150).data.route:SetPath(way)
for type = 0, 2 do
    local ray = place(add("ray" .. type .. "@" .. 152 + type, "Ray", type), 0, 0, 3).data.ray
    ray.length, ray.enabled = 5, true
end
for bounds = 0, 6 do
    local region = place(add("zone" .. bounds .. "@" .. 155 + bounds, "Region", bounds), 0, 0).data.region
    region.enabled, region.inclusion_mask = true, 4
    if bounds == 0 then
        region:AddSceneStream()
        region:SetSceneStream(0, Lib:GetAsset("annexe", kinds.kScene))
    end
end
local bend = track("ways/bend", 209)
for type = 0, 7 do
    local field = scn:AddEnergyField("wind" .. type .. "@" .. 165 + type, type)
    place(field.object, 0, 0)
    field:SetBoundsType(type % 7)
    field.enabled, field.strength, field.influence = true, 1, 1
    if type == 7 then for axis = 0, 2 do field:SetTunnelTrack(axis, bend) end end
    if type == 0 then field.distance_model = 10 field:SetDistanceModelTrack(bend) end
end
local sensor = scn:GetObject(111):AddSensor("sensor@270")
sensor.flags, sensor.inclusion_mask, sensor.radius = 3, 4, 9
scn:GetRenderLayer("things"):SetSensor(sensor)
for i, name in sorted(Constraint.ConstraintType) do
    local type = Constraint.ConstraintType[name]
    local rule = scn:GetObject(113 + i % 3):AddConstraint(name .. "@" .. 280 + i, type)
    rule.enabled, rule.influence = true, 0.5
    pcall(function() rule.data[name:sub(2):lower()].target = 131 end)
end
local group = scn:AddObjectGroup("rocks@330")
for i = 0, 2 do group:AddObject(place(scn:AddEmpty("rock" .. i .. "@" .. 175 + i), i * 3, 0)) end
group:AddGrid():Build(0, 2)
group.grid:SetViewer(eye.object, 3, 0, 0, 5)

-- Particles: every way to emit, every modifier, every kind of particle
local smoke = new("ParticleNetwork", "effects/smoke", 95)
local modifiers = ParticleModifier.ParticleModifierType
for type = 0, 9 do
    local emitter = smoke:AddParticleEmitter("emitter" .. type .. "@" .. 400 + type)
    emitter:SetParticleType(type % 4, 5)
    emitter:SetEmissionType(type)
    if type == 6 then emitter:SetEmissionGeometry("meshes/crate") end
    if type == 7 then for axis = 0, 2 do emitter:SetEmissionTrack(bend, axis) end end
    if type == 8 then emitter:SetEmissionSource("emitter0") end
    if type % 4 == 3 then emitter:SetEmissionEntity(Lib:GetEntity(61)) end
    emitter:AddParticleModifier("spawn@" .. 410 + type, modifiers.kSpawn).enabled = true
    emitter.visible, emitter.fps = true, 60
    emitter:Play()
end
for i, name in sorted(modifiers) do
    local emitter = smoke:GetParticleEmitterAt(i % 10)
    local modifier = emitter:AddParticleModifier(name .. "@" .. 420 + i, modifiers[name])
    if modifier then
        modifier.enabled = true
        local data = modifier.data[name:sub(2):lower()]
        local types = 0 -- its distributions take one type after another
        for member in pairs(data and getmetatable(data)[".get"] or {}) do
            local dis = data[member]
            if type(dis) == "userdata" and userdata_type(dis):find("Distribution") then
                dis.type, types = (i + types) % 5, types + 1
            end
        end
    end
end
for type = 0, 4 do
    local emitter = smoke:GetParticleEmitterAt(type)
    local modifier = emitter:AddParticleModifier("size" .. type .. "@" .. 460 + type, modifiers.kSize)
    modifier.data.size.value.type = type
end
for type = 0, 2 do
    local system = scn:AddParticleSystem("smoke" .. type .. "@" .. 180 + type, type)
    system:SetParticleNetwork(smoke)
    for emitter = 0, 9 do system:SetMaterial(1, emitter, Lib:GetMaterial(41 + emitter % 2)) end
    system:Play()
    place(system.object, type - 1, -1)
end

-- Bodies
App:AddPhysics():AddCollisionLayer("solid@340", 1)
new("PhysicMaterial", "ice", 94)
for i = 0, 8 do
    local thing = scn:AddStaticMesh("body" .. i .. "@" .. 185 + i)
    thing:AddLOD()
    thing:SetMesh(0, crate)
    thing:SetMaterial(0, 1, 0, Lib:GetMaterial(41))
    local body = place(thing.object, i % 3 * 2 - 2, math.floor(i / 3) * 2 - 2, 2):AddPhysics()
    body.collisionlayer_mask, body.collisionlayer_filter = 1, 1
    local collider = body:AddCollider("shape@" .. 350 + i, i % 7)
    if i > 4 and i < 7 then collider:SetGeometry("meshes/crate") end
    collider:SetPhysicMaterial(0, Lib:GetPhysicMaterial(94))
    if i ~= 5 then
        local rigid = body:AddRigidBody()
        rigid.mass = 1
        if i < 7 then rigid:AddConstraint("joint" .. i .. "@" .. 360 + i, math.min(i, 5)).enabled = true end
    end
    body:Build()
end
local joint = scn:GetObject(185).physicobject.rigidbody:GetConstraintAt(0)
joint.rigidbodyB = scn:GetObject(186).physicobject.rigidbody
local cloth = scn:AddDynamicMesh("cloth@200")
cloth:SetMesh(crate)
local soft = place(cloth.object, 0, 0, 4):AddPhysics()
soft.collisionlayer_mask, soft.collisionlayer_filter = 1, 1
soft:AddSoftBody().mass = 1
soft:Build()
for type = 0, 3 do soft.softbody:AddConstraint("tie" .. type .. "@" .. 370 + type, type) end
elbow:AddPhysics():AddCollider("bone@375", 1)

-- What breaks
for type, name in ipairs{"manual", "voronoi", "planes", "chips"} do
    local fra = new("Fracture", "shards/" .. name, 15 + type)
    fra:SetMesh(crate)
    fra.fracture_type = type - 1
    local settings = fra.settings[name]
    settings[({"shape_count", "point_count", "plane_count", "chip_count"})[type]] = 2
    if type == 1 then settings:SetShape(0, 12) end
    if type == 2 then settings:SetPoint(0, Vec3:Set(0.2, 0, 0)) settings:SetPoint(1, Vec3:Set(-0.2, 0, 0)) end
    fra:BuildSlices()
    fra:BuildChunks()
    local broken = add("broken" .. name .. "@" .. 195 + type, "FracturedMesh").data.fracturedmesh
    broken:SetFracture(fra)
    broken:SetMaterial(0, 1, 0, Lib:GetMaterial(41))
    place(broken.object, type - 2, 0, 1)
end

-- Walkers' ways
local nav = scn:AddNavigation()
nav.cell_size, nav.cell_height, nav.walkable_slope_angle = 0.2, 0.1, 45
nav:SetDefaultAbility(nav:AddAbility("walk@500", 1))
local ground = scn:AddStaticMesh("ground@194")
ground:AddLOD()
ground:SetMesh(0, floor)
place(ground.object, 0, 0, -2).selected = true
nav:Build()
local map = nav:AddMap("ground@501", 1)
map.tile_size, map.walkable_height, map.walkable_radius, map.walkable_ledge_height = 20, 1.8, 0.2, 0.3
map.max_simplification_error, map.flags = 1, 4 + 8 + 16 + 32
map:Build()
local mud = map:AddZone("mud@502", 7, 1)
local sector = mud:AddSector()
for _, corner in ipairs{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}} do
    mud:AddPoint(sector, Vec3:Set(corner[1], corner[2], -2))
end
mud:UpdateOutline(sector, 0.5)
mud:BuildSector(sector)
map:AddConnection("ladder@503", Vec3:Set(-3, 0, -1.9), Vec3:Set(3, 0, -1.9), 0.5, true, 1)
nav:AddObstacle("crate@504", Vec3:Set(0, 2, -1.9), 1, 1, 1)
nav:Sync()
local route = scn:GetObject(151).data.route.pathfinding
route.map, route.target, route.max_points = 501, 110, 64

-- What moves and directs
local function channel(action, name, code, track)
    local cha = action:AddChannel(name, code, 102)
    cha:SetTrack(track)
    cha.cycle_mode, cha.visible = 1, true
    cha:AddActuator(0.5, true, true)
    return cha
end
local step = scn:GetObject(110).animation:AddAction("step@510")
channel(step, "x@511", "this.location.x", bend).handler:AddThread("heard@512")
key(step:AddChannel("y@513", "this.location.y", 102).curve, 1, 0, 1)
step:Play()
local turns = scn.animation:AddAction("turns@514")
turns.build = true
channel(turns, "z@515", "this:GetObject(112).rotation.z", bend)
turns:Play()
local moves = new("Controller", "moves", 96)
moves:SetSkeleton(skeleton)
moves:AddVariable("go@520", 98)._bool = true
moves:AddVariable("speed@521", 102)._float = 0.5
local layer = moves:AddActionLayer("body@522")
layer.enabled, layer.weight = true, 1
layer:SetArmature(armature)
local clips = {}
for type = 0, 5 do
    local clip = layer:AddActionClip("clip" .. type .. "@" .. 523 + type, type)
    clips[type] = clip
    if type == 0 then clip:SetMotion("step", 1) layer:SetEntry(clip) end
    if type > 0 and type < 4 then clip:AddMotion() clip:AddMotion() end
    for i = 0, 1 do
        if type == 1 then clip:SetMotion1d(i, i, "step", 1) clip:SetVariableMotion1d(521) end
        if type == 2 then clip:SetMotion2d(i, i, 1, "step", 1) clip:SetVariableMotion2d(521, 521, i) end
        if type == 3 then clip:SetMotionFree(i, 521, "step", 1) end
    end
    if type == 5 then clip:SetExitState(3, 523) end
    if type > 0 and type ~= 4 then
        local link = layer:AddTransition("link")
        link:SetLink(clips[type - 1], clip)
        link.enabled, link.duration = true, 0.1
        link:AddCondition()
        link:SetCondition(0, 520, 0, false, 0)
    end
end
layer:AddClipGroup("group@530"):AddActionClip(clips[0])
layer:AddComment("why", Vec4:Set(1, 2, 3, 4))
local driver = arm.object.animation:AddActionController("driver@531")
driver:SetController(moves)
driver.enabled, driver.speed = true, 1
local show = scn.animation:AddSequence("show@540")
show.speed = 1
local folder = show:AddStripFolder("acts@541")
local section = folder:AddStripSection("one@542")
for type = 0, 6 do
    local strips = folder:AddStripGroup("kind" .. type .. "@" .. 543 + type, type)
    strips.extrapolation = 2
    for i = 0, 1 do
        local strip = strips:AddStrip("strip" .. i .. "@" .. 550 + type * 2 + i)
        strip.start_time, strip.end_time = i * 0.1, i * 0.1 + 0.2
        section:AddStrip(strip)
        local data = strip.data
        if type == 0 then data.director.camera = 101 + 44 * i end
        if type == 1 then strip:SetSoundBuffer(click) end
        if type == 2 then data.activity.action = 510 end
        if type == 3 and i == 0 then strip:SetScript(turn) end
        if type == 3 and i == 1 then strip:SetCommand("said=5") end
        if type == 4 then strip:SetString('He said "no"\n') end
        if type == 5 then data.subsequence.sequence = 541 end
        if type == 6 then strip:SetEntity(Lib:GetEntity(61)) data.creator.target = 110 end
    end
    if type == 0 then strips.data.director.renderlayer = 71 end
    if type == 1 then strips.data.audio.soundgroup = 240 end
    if type == 2 then strips.data.activity.object = 110 end
    if type == 4 then strips.data.conversation.text = 135 end
end
show:Play()

-- Code as nodes, and variables of each type
local tree = Lib:GetUtility(52):UseNodes(true)
local one, two = tree:AddNodeBlock("math", "one"), tree:AddNodeBlock("math", "two")
for letter in ("bifpvhcqswmlu"):gmatch(".") do
    one:AddInput(letter, letter:byte())
    local plug = two:AddPlug(letter, letter:byte())
    if plug and plug.nodevalue._list then plug.nodevalue._list:AddItem("item", "1") end
end
one:AddOutput("out", 102)
two:AddPlug("in", 102)
one:AddLink("next")
one:ConnectOutput("out", two, "in")
one:ConnectLink("next", two)
tree:AddNodeGroup("both"):AddNodeBlock(one)
tree:AddComment("why", Vec4:Set(1, 2, 3, 4))
for letter in ("bifpvhcqsw"):gmatch(".") do
    scn:AddVariable(letter .. "@" .. 600 + letter:byte(), letter:byte())
    scn:GetObject(110):AddVariable(letter .. "@" .. 800 + letter:byte(), letter:byte())
end

App.startup_scene = 1
Lib:Save() -- which doesn't save what the settings have made
for _, name in sorted(kinds) do
    local kind = kinds[name]
    for i = 0, Lib:GetAssetCount(kind) - 1 do Asset.Save(Lib:GetAssetAt(kind, i)) end
end
