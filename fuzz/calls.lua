-- Random calls of everything that scripts can use, from inside a game's events. The player gives the global
-- members; before this stand
--     seed     of the random numbers; false to repeat what "calls.txt" holds
--     places   where records are found, as look.lua writes it
--     making   whether a project is being made, which is saved at the end: what takes files away is left out
--     exact    whether results are written too: calls whose results are never the same are left out
-- Each call is a line of text that runs after it was written to "calls.txt", behind the event and how often
-- that has been. So the last line is the one that ended it all, and the file can be repeated with some lines
-- left out.
local kMostCalls, kDeepestEvent = 400, 3

local repeated = {}
local function read_calls()
    for line in io.lines("calls.txt") do
        local event, text = line:match("^(%w+)\t(.*)$")
        if event then
            repeated[event] = repeated[event] or {}
            table.insert(repeated[event], text)
        end
    end
end
if not seed then read_calls() end
local log = io.open("calls.txt", "w")
log:setvbuf("no")

local state = seed or 1
local function random(n) -- from 1 to n
    state = state * 16807 % 2147483647
    return state % n + 1
end
local function one_of(list) return list[random(#list)] end

local function set(names)
    local all = {}
    for name in names:gmatch("%S+") do all[name] = true end
    return all
end
local function sorted_keys(map, is_wanted)
    local keys = {}
    for key in pairs(map) do
        if not is_wanted or is_wanted[key] then table.insert(keys, key) end
    end
    table.sort(keys)
    return keys
end
local function class_of(value) return (userdata_type(value):gsub(" %*$", "")) end

-- Results are kept under numbers, by which later calls name them.
local results, of_kind, last = {}, {}, 0
function R(number) return results[number] end
function K(number, value) -- and the first ones of a list behind it
    results[number] = value
    if type(value) == "userdata" then
        local kind = class_of(value)
        of_kind[kind] = of_kind[kind] or {}
        table.insert(of_kind[kind], number)
    elseif type(value) == "table" and number % 4 == 0 then
        for i = 1, math.min(#value, 3) do K(number + i, value[i]) end
    end
end
local function keep(code)
    last = last + 4
    return ("K(%d,%s)"):format(last, code)
end
local function keep_value(value)
    last = last + 4
    K(last, value)
end
function M(value, name) return getmetatable(value)[".fn"][name] end -- to call it on other values too
function listen(record)
    record.handler:AddThread("calls"):SetScript(Lib:GetScript(900))
    return record
end

-- What waits, ends the game at once or takes the process's own files away.
local left_out = "Accept BinaryToHeader Break Close Connect CpuSleep Destroy PrintLegal Recv Stop sck_id"
if making then
    left_out = left_out .. [[ FileCopy RemoveAsset RemoveDir RenameDir Reset SaveBMP SaveHDR SaveKTX SavePNG
        SaveTGA Start Store StoreText UnloadAll binary event_mask max_level precompile]]
elseif exact then
    Lib.async_time = 1e6 -- loads end in the frame that they begin in, however busy the machine is
    left_out = left_out .. [[ AddEntity Alloc Duplicate GenId GenRGB GenRGBA GenSRGB GenSRGBA Get
        GetCurrentMemory GetExtern GetHome GetMemUsage GetMemoryPeak GetMicroTime GetMilliTime GetPath GetUID
        GetUser LibGetUsage LoadScene LoadSceneAdditive Randomf Randomui Reset Start Sync UnloadAll async_time
        callstack delta_time fps frame_time last_sync output particleemitter revision selected uid userdata]]
end
left_out = set(left_out)
local rarely = set[[Reset UnloadAll]]

-- These free records or run scripts, in whose midst they are called.
local harmful_verbs = set[[Attach Build Clean Clear Convert Detach Dispatch Duplicate Load Move Reload Remove
    Unload Update]]
local members_of, functions, harmful = {}, {}, {}
for _, member in ipairs(members) do
    if member.variable then
        keep_value(TUVO[member.variable])
    elseif member.module then
        table.insert(functions, member)
    else
        members_of[member.class] = members_of[member.class] or {}
        table.insert(members_of[member.class], member)
        local is_math = member.class:find("^_%u%l+%d")
        if member.call and not is_math and harmful_verbs[member.name:match("^%u%l+")] then
            table.insert(harmful, member)
        end
    end
end
for _, value in ipairs{Vec2:Set(1, 2), Vec3:Set(1, 2, 3), Vec4:Set(1, 2, 3, 4), Quat:Identity(),
                       Mat3:Identity(), Mat4:Identity()} do
    keep_value(value)
end

-- The last ones are codes of kinds.
local numbers = {0, 1, 2, 3, 4, 5, 7, 16, 100, -1, 0.5, -0.5, 1e-30, 127, 255, 256, 4096, 65535, 65536, 1e6,
                 2 ^ 31 - 1, 2 ^ 31, -2 ^ 31, 2 ^ 32 - 1, 2 ^ 32, 2 ^ 53, 1e38, 1e300, "1/0", "-1/0", "0/0",
                 7173235, 7629164, 7168355, 118, 102}
local texts = {'""', '"a"', '"main"', '"annexe"', '"thing0"', '"11"', '"1"', '"110"', '"meshes/plate"',
               '"textures/wood"', '"tone"', '"label"', '"x@5"', '"@"', '"../x"', '"a/b/c"', '"new@77"',
               '"%s%n"', '("x"):rep(31)', '("x"):rep(32)', '("y"):rep(200)', '("z"):rep(1e5)', '"\\0"',
               '"a\\0b"', '"\\255\\254"', '"OnUpdate"', '"1e999"', '"-1"', '"this:Detach()"', '"main@1.scn"'}

local function record(kind) -- now and then of a wrong kind
    local list = random(12) > 1 and of_kind[kind] or of_kind[one_of(sorted_keys(of_kind))]
    return ("R(%d)"):format(random(3) == 1 and list[#list] or one_of(list))
end

local function argument(kind, type)
    if random(40) == 1 then kind = one_of{"number", "text", "flag", "record", "nil", "table"} end
    if kind == "number" or kind == "unsigned" then
        local number = tostring(random(3) == 1 and one_of(numbers) or random(6) - 1)
        return kind == "unsigned" and number:gsub("^%-", "") or number
    end
    if kind == "flag" then return one_of{"true", "false"} end
    if kind == "text" then return random(12) == 1 and "nil" or one_of(texts) end
    if kind == "table" then return one_of{"{}", "{1,2,3}", "{" .. record(type) .. "}"} end
    if kind == "nil" or random(15) == 1 then return "nil" end
    return record(type)
end

local function arguments(member, first)
    local list = {}
    for i = first, #member do table.insert(list, argument(member[i][1], member[i][2])) end
    if random(60) == 1 then table.insert(list, "1") end
    return table.concat(list, ",")
end

local function call_function()
    local member = one_of(functions)
    local rest = member.name == "New" and #member == 0 and argument("text") or arguments(member, 1)
    -- Thousands in one place take minutes.
    if member.name == "AllocChunks" then rest = record("Fracture") .. "," .. random(5) end
    return keep(("%s.%s(%s)"):format(member.module, member.name, rest))
end

local function pick_member()
    local member = one_of(harmful)
    if random(5) == 1 and of_kind[member.class] then return member end
    local kinds = sorted_keys(of_kind, members_of)
    local kind = one_of(kinds)
    local is_math = kind:find("^_%u%l+%d?$") and not kind:find("^_[ALG]")
    if is_math and random(5) > 1 then kind = one_of(kinds) end
    return one_of(members_of[kind])
end

local function use_member()
    local member = pick_member()
    local name, value = member.name, record(member.class)
    if left_out[name] or rarely[name] and random(10) > 1 then return "" end
    if member.call then
        local is_method = member[1] and member[1][2] == member.class
        local rest = arguments(member, is_method and 2 or 1)
        return keep(("M(%s,%q)(%s%s%s)"):format(value, name, value, rest == "" and "" or ",", rest))
    end
    if member.read or random(2) == 1 then return keep(value .. "." .. name) end
    return ("%s.%s=%s"):format(value, name, member[1] and argument(member[1][1], member[1][2]) or "1")
end

-- A value to its last bit; of records their numbers.
local function describe(value, depth)
    if value ~= value then return "nan" end -- its sign is the processor's
    if type(value) == "number" then return ("%.17g"):format(value) end
    if type(value) == "string" then return ("%q"):format(value) end
    if type(value) == "table" then return "table of " .. #value end
    if type(value) ~= "userdata" then return tostring(value) end
    local parts = {class_of(value)}
    for _, member in ipairs(depth < 2 and members_of[parts[1]] or {}) do
        if not member.call and not left_out[member.name] then
            local _, part = pcall(function() return value[member.name] end)
            if type(part) == "number" or depth == 0 and type(part) == "userdata" then
                table.insert(parts, describe(part, depth + 1))
            end
        end
    end
    return table.concat(parts, " ")
end

local function run(event, text)
    if text == "" then return end
    log:write(event, "\t", text, "\n")
    local ok, message = pcall(assert(loadstring(text)))
    if exact then log:write("\t= ", ok and describe(results[last], 0) or tostring(message), "\n") end
end

-- What there is to begin with. The first ones hear of their own events.
local start = {}
for name in ("thing0 thing2 eye zone0 body0 ray0 cloth"):gmatch("%S+") do
    table.insert(start, ("listen(App:GetScene('main'):GetObject(%q))"):format(name))
end
for place in ([[
    App:GetScene('main')
    App:GetScene('main').animation:GetActionAt(0)
    App:GetScene('main').animation:GetSequenceAt(0)
    App:GetScene('main'):GetObject('arm').animation:GetActionControllerAt(0)
    App:GetScene('annexe')
    Lib:GetMaterial(41)
    Lib:GetParticleNetwork(95):GetParticleEmitterAt(3)
    Lib:GetTexture(26).data.video
]]):gmatch("%S+") do
    table.insert(start, ("listen(%s)"):format(place))
end
for place in ([[
    App.event
    Lib:GetMesh(12).geometry.vertex_array
    Lib:GetMesh(12).geometry.weight_array
    Stream.Init()
    Socket:Create(false)
]]):gmatch("%S+") do
    table.insert(start, place)
end
for _, place in ipairs(places) do
    if random(3) > 1 then table.insert(start, place[2]) end
end

local times, calls, depth = {}, 0, 0

-- Every thread calls this for each of its events.
function act(name, this, event)
    if depth == kDeepestEvent or calls > kMostCalls then return end
    times[name] = (times[name] or 0) + 1
    local key = name .. times[name]
    _this, _event = this, event
    depth = depth + 1
    if seed then
        while #start > 0 and name == "Update" do run(key, keep(table.remove(start, 1))) end
        run(key, keep("_this"))
        run(key, keep("_event"))
        for _ = 1, random(6) do
            calls = calls + 1
            local way = random(50)
            run(key, way == 1 and "collectgarbage()" or way < 6 and call_function() or use_member())
        end
    end
    for _, text in ipairs(repeated[key] or {}) do run(key, text) end
    depth = depth - 1
end

if making then
    App.startup_scene = 0
    for _ = 1, 30 do act("Update") end
    Lib:Save()
    for name in pairs(getmetatable(Asset.AssetType)[".get"]) do
        local kind = Asset.AssetType[name]
        for i = 0, Lib:GetAssetCount(kind) - 1 do Asset.Save(Lib:GetAssetAt(kind, i)) end
    end
end
