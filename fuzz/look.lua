-- Visits the records of a project, from its assets and the App on, the nearest first. Writes beside the
-- project
--     places.lua    where a few records of each class are found: {"Geometry","Lib:GetMesh(11).geometry"}
--     raising.txt   calls of all that hears of events: the record and, behind a tab, the call
-- and the classes of which there are no records to the log. The player gives the globals members and
-- address(record).

-- Records that only a call gives whose arguments aren't all numbers.
local block = "Lib:GetUtility(52).nodetree:GetNodeBlockAt(0)"
local map = "Lib:GetScene(1).navigation:GetMapAt(0)"
local made = {
    "Ctx:Get()", "Pose.New()", "Socket:Create(false)",
    "Hsv:Set(1, 1, 1)", "IVec2:Set(1, 2)", "IVec3:Set(1, 2, 3)",
    "Rect4:Set(Vec2:Set(0, 0), Vec2:Set(1, 0), Vec2:Set(1, 1), Vec2:Set(0, 1))",
    block .. ":AddLink('more')", block .. ":AddPlug('more', 102)", block .. ":AddInput('more', 102)",
    block .. ":AddOutput('more', 102)",
    block .. ":AddPlug('list', 108).nodevalue._list",
    block .. ":AddPlug('list', 108).nodevalue._list:AddItem('one', '1')",
    map .. ":GetHit(Vec3:Set(-1, 0, -1.9), Vec3:Set(1, 0, -1.9), 1, 9)",
    map .. ":GetPath(Vec3:Set(-1, 0, -1.9), Vec3:Set(1, 0, -1.9), 1, 9, 0, true)",
    "Fracture.GetChunk(Lib:GetFracture(18), 0)", "Fracture.GetSlice(Lib:GetFracture(18), 0)",
    "Lib:GetMesh(13).geometry:Raycast(0, Mat4:Identity(), Vec3:Set(0, 0, 9), Vec3:Set(0, 0, -9), false)",
    "Lib:GetScene(1):GetObjectGroup('rocks').grid:GetObjectCellAt(IVec3:Set(0, 0, 0), false)",
}
-- These are there only while a game runs: what plays, is seen, meets or has broken.
local passing = "ActiveClip Actor Shard Volume"

local queue, met, found = {}, {}, {}
local of_class = {}
for _, member in ipairs(members) do
    if member.class then
        of_class[member.class] = of_class[member.class] or {}
        table.insert(of_class[member.class], member)
    end
end

local function meet(place, value)
    if type(value) == "table" then
        for i = 1, math.min(#value, 3) do meet(("%s[%d]"):format(place, i), value[i]) end
        return
    end
    local class = type(value) == "userdata" and userdata_type(value):gsub(" %*$", "")
    local key = class and class .. address(value)
    if not of_class[class] or met[key] then return end
    found[class] = found[class] or {}
    if address(value) == 0 and #found[class] > 3 then return end -- a copy
    met[key] = address(value) ~= 0
    table.insert(found[class], place)
    table.insert(queue, {place = place, value = value, class = class})
end

-- Behind the record itself.
local function first_argument(member) return member[1] and member[1][2] == member.class and 2 or 1 end

-- What a record's method gives for the first numbers, such as GetObjectAt, GetVolume or GetInfo.
local function try_numbers(record, member)
    local first = first_argument(member)
    for i = first, #member do
        if member[i][1] ~= "unsigned" and member[i][1] ~= "number" then return end
    end
    local has_count, count = pcall(function()
        return record.value[member.name:match("^Get(%a+)At$"):lower() .. "_count"]
    end)
    local call = getmetatable(record.value)[".fn"][member.name]
    for i = 0, #member < first and 0 or (has_count and count or 8) - 1 do
        for j = 0, #member > first and 1 or 0 do
            local numbers = {i, j, 0}
            local ok, value = pcall(call, record.value, unpack(numbers, 1, #member - first + 1))
            local rest = table.concat(numbers, ",", 1, #member - first + 1)
            if ok and value ~= nil then meet(("%s:%s(%s)"):format(record.place, member.name, rest), value) end
        end
    end
end

local function look_into(record)
    for _, member in ipairs(of_class[record.class]) do
        if not member.call then
            local ok, value = pcall(function() return record.value[member.name] end)
            if ok then meet(record.place .. "." .. member.name, value) end
        elseif member.name:find("^Get") and #member < 5 and address(record.value) ~= 0 then
            try_numbers(record, member)
        end
    end
end

for name, kind in pairs(getmetatable(Asset.AssetType)[".get"]) do
    local get = "Get" .. name:sub(2)
    for i = 0, Lib:GetAssetCount(Asset.AssetType[name]) - 1 do
        local uid = Lib:GetAssetAt(Asset.AssetType[name], i).uid
        meet(("Lib:%s(%d)"):format(get, uid), Lib[get](Lib, uid))
    end
end
for _, member in ipairs(members) do
    if member.variable then meet(member.variable, TUVO[member.variable]) end
end
for _, place in ipairs(made) do
    local record, problem = loadstring("return " .. place)
    meet(place, assert(record, problem)())
end
for _, record in ipairs(queue) do look_into(record) end

local places = io.open("../places.lua", "w")
places:write("places={\n")
for class in pairs(of_class) do
    for i = 1, math.min(3, #(found[class] or {})) do
        places:write(("{%q,%q},\n"):format(class, found[class][i]))
    end
end
places:write("}\n")
places:close()

-- Calls with simple arguments that don't add, free or start anything by their own nature.
local simple = {number = "0", unsigned = "0", flag = "true", text = "'x'", table = "{}"}
local raising = io.open("../raising.txt", "w")
for class, own in pairs(of_class) do
    local hears = false
    for _, member in ipairs(own) do hears = hears or member.name == "handler" end
    for _, member in ipairs(hears and found[class] and own or {}) do
        local verb = member.name:match("^%u%l+")
        if member.call and not ("Remove Stop Unload Reset Start Add Duplicate"):find(verb, 1, true) then
            local place, rest = found[class][1], {}
            for i = first_argument(member), #member do table.insert(rest, simple[member[i][1]] or "nil") end
            raising:write(("%s\t%s:%s(%s)\n"):format(place, place, member.name, table.concat(rest, ",")))
        end
    end
end
raising:close()

local missing = {}
for class in pairs(of_class) do
    if not found[class] and not passing:find(class, 1, true) then table.insert(missing, class) end
end
table.sort(missing)
io.stderr:write(missing[1] and "Not in the zoo: " .. table.concat(missing, " ") or "The zoo is whole.", "\n")
