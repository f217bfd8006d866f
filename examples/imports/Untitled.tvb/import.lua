-- Makes assets of what other programs wrote. With the line  dofile("import.lua")  in .conf an asset's file is a line:
--     picture("wood", "wood.pam")             a texture, also of a .ktx file
--     font("letters", "letters.pam")          a texture for texts: letters.sh draws such a picture
--     model("television", "television.obj")   a mesh: each material of the file is a primitive
-- and scripts can use Lua libraries: require("inspect") runs inspect.lua, or inspect/init.lua, once.
local function read(path)
    local file = assert(io.open(path, "rb"))
    local bytes = file:read("*a")
    file:close()
    return bytes
end

local function add_texture(name, path, kind)
    local texture = Texture.New(name, Texture.TextureType[kind])
    local image, sampler, pixels = texture.texmap, texture.sampler, read(path)
    if path:match("%.ktx$") then
        image.byte = 7
    else
        image.width, image.height, image.byte, pixels = pixels:match("WIDTH (%d+)%s+HEIGHT (%d+)%s+DEPTH (%d+).-ENDHDR\n(.*)")
    end
    Texmap.SetData(image, pixels, #pixels)
    sampler.filter_min, sampler.filter_mag = Sampler.Filter.kLinearMipmapLinear, Sampler.Filter.kLinear
    return texture, pixels
end

function picture(name, path) add_texture(name, path, "kImage") end

-- Numbers as 32 bits each.
local function integers(...)
    local bytes = {}
    for _, number in ipairs{...} do
        for place = 0, 3 do bytes[#bytes + 1] = string.char(math.floor(number / 256 ^ place) % 256) end
    end
    return table.concat(bytes)
end
local function floats(...)
    local bits = {}
    for i, number in ipairs{...} do
        local fraction, exponent = math.frexp(number)
        bits[i] = number == 0 and 0 or (exponent + 125 + fraction * 2) * 2 ^ 23
    end
    return integers(unpack(bits))
end

-- The letters stand in squares, 16 in a row, from the space on. They are as wide as what is drawn of them.
function font(name, path)
    local texture, pixels = add_texture(name, path, "kFont")
    local font, glyphs, width, height = texture.data.font, {}, texture.texmap.width, texture.texmap.height
    local cell = width / 16
    local count = 16 * height / cell
    for i = 0, count - 1 do
        local x, y, left, right = i % 16 * cell, math.floor(i / 16) * cell, cell, 0
        for row = y, y + cell - 1 do
            local ink = pixels:sub(row * width + x + 1, row * width + x + cell)
            left = math.min(left, #ink:match("^%z*"))
            right = math.max(right, #ink:match("^(.-)%z*$"))
        end
        if left > right then left, right = 0, cell / 4 end
        local gap = cell / 20
        glyphs[i + 1] = integers(0, cell, right - left, 0) ..
                        floats((x + left) / width, (x + right) / width, y / height, (y + cell) / height, right - left + gap)
    end
    font.size, font.tab_spaces, font.ascii_start, font.ascii_count = cell, 4, 32, count
    Font.SetData(font, table.concat(glyphs), count * 36)
end

-- Y is up in the file, as programs write it by default, and Z in the game.
local function turn(x, y, z) return Vec3:Set(x, -z, y) end
local read_as = {v = turn, vn = turn, vt = function(u, v) return Vec2:Set(u, 1 - v) end}

local function round(number) return math.floor(number * 1e5 + 0.5) / 1e5 end

-- Some programs count from the latest one back, with a minus.
local function pick(list, number)
    local i = tonumber(number)
    return list[i and i < 0 and #list + 1 + i or i]
end

function model(name, path)
    local found, values = {v = {}, vn = {}, vt = {}}, {} -- found says which value each line has
    local parts, part, corners = {}, nil, {}
    -- Some programs write a place anew for each corner there, and not quite the same. Here it is one.
    local function add_value(word, x, y, z)
        x, y, z = round(x), round(y), round(z ~= "" and z or 0)
        local key = table.concat({word, x, y, z}, " ")
        if not values[key] then
            values[#values + 1] = read_as[word](x, y, z)
            values[key] = #values
        end
        table.insert(found[word], values[key])
    end
    local function add_corner(v, vt, vn)
        v, vt, vn = pick(found.v, v), pick(found.vt, vt), pick(found.vn, vn)
        local key = table.concat({v or 0, vt or 0, vn or 0}, " ")
        if not corners[key] then
            corners[#corners + 1] = {position = values[v], texcoord = values[vt], normal = values[vn]}
            corners[key] = #corners - 1
        end
        return corners[key]
    end
    for line in io.lines(path) do
        local word, rest = line:match("(%S+)%s+(.*)")
        if read_as[word] then
            add_value(word, rest:match("(%S+)%s+(%S+)%s*(%S*)"))
        elseif word == "usemtl" or word == "f" and not part then
            part = parts[rest] -- each object of the file may name its material again
            if not part then
                part = {name = rest}
                parts[rest], parts[#parts + 1] = part, part
            end
        end
        if word == "f" then
            local face = {}
            for v, vt, vn in rest:gmatch("(-?%d+)/?(-?%d*)/?(-?%d*)") do face[#face + 1] = add_corner(v, vt, vn) end
            for i = 3, #face do
                for _, corner in ipairs{face[1], face[i - 1], face[i]} do part[#part + 1] = corner end
            end
        end
    end

    local geometry, elements = Mesh.New(name).geometry, {}
    for _, part in ipairs(parts) do
        for _, corner in ipairs(part) do elements[#elements + 1] = corner end
    end
    geometry:AllocVertexArray(#corners, false, false, true, 1, false, 0)
    geometry:AllocPrimitives(#parts, #elements)
    for i, part in ipairs(parts) do
        geometry:SetPrimitive(i - 1, part.name, Graphics.BeginMode.kTriangles, #part)
    end
    geometry.element_array = elements
    local vertices = geometry.vertex_array
    for i, corner in ipairs(corners) do
        vertices[i].position = corner.position
        vertices[i].texcoord0 = corner.texcoord or Vec2:Zero()
        vertices[i].normal = corner.normal or Vec3:Zero()
    end
    if #found.vn == 0 then geometry:CalculateNormals(false) end
    -- This is what  geometry.vertex_array = vertices  does, but that rounds to a thousandth.
    geometry:UpdateVertexConfig()
    geometry:BuildVertexData()
    geometry:CalculateLocalBounds()
end

local run = require -- a file by its whole name, for each script anew
function require(name)
    if Utils:IsFile(name) then return run(name) end
    local loaded, path = package.loaded, name:gsub("%.lua$", ""):gsub("%.", "/")
    if loaded[name] == nil then
        path = path .. (Utils:IsFile(path .. ".lua") and ".lua" or "/init.lua")
        local library = setfenv(assert(loadfile(path)), _G) -- what it makes without local, all scripts know
        loaded[name] = library(name) or loaded[name] or true
    end
    return loaded[name]
end
