-- Makes assets out of what other programs wrote. To use it in your project, copy this file and put the line
-- dofile("import.lua") into .conf. Then an asset's file is a line:
--     picture("wood", "wood.pam")              a texture; "convert wood.png wood.pam" writes such files
--     font("letters", "letters.pam")           a texture for texts, out of a picture of letters
--     model("television", "television.obj")    a mesh; its materials are primitives in their order
local function read(path)
    local file = assert(io.open(path, "rb"))
    local bytes = file:read("*a")
    file:close()
    return bytes
end

local function add_texture(name, path, kind)
    local texture = Texture.New(name, Texture.TextureType[kind])
    local image, sampler, pixels = texture.texmap, texture.sampler, nil
    image.width, image.height, image.byte, pixels =
        read(path):match("WIDTH (%d+)%s+HEIGHT (%d+)%s+DEPTH (%d+).-ENDHDR\n(.*)")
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

-- The letters stand in six rows of 16, from the space on, and are as wide as what is drawn of them.
function font(name, path)
    local texture, pixels = add_texture(name, path, "kFont")
    local font, glyphs, width, height = texture.data.font, {}, texture.texmap.width, texture.texmap.height
    local cell, line = width / 16, height / 6
    for i = 0, 95 do
        local x, y, left, right = i % 16 * cell, math.floor(i / 16) * line, cell, 0
        for row = y, y + line - 1 do
            local ink = pixels:sub(row * width + x + 1, row * width + x + cell)
            left = math.min(left, #ink:match("^%z*"))
            right = math.max(right, #ink:match("^(.-)%z*$"))
        end
        if left > right then left, right = 0, cell / 4 end
        local gap = line / 20
        glyphs[i + 1] = integers(0, line, right - left, 0) ..
                        floats((x + left) / width, (x + right) / width, y / height, (y + line) / height, right - left + gap)
    end
    font.size, font.tab_spaces, font.ascii_start, font.ascii_count = line, 4, 32, 96
    Font.SetData(font, table.concat(glyphs), 96 * 36)
end

-- Y is up in the file, as programs write it by default, and Z in the game.
function model(name, path)
    local read_as = {
        v = function(x, y, z) return Vec3:Set(x, -z, y) end,
        vn = function(x, y, z) return Vec3:Set(x, -z, y) end,
        vt = function(u, v) return Vec2:Set(u, 1 - v) end,
    }
    local found, materials, corners = {v = {}, vn = {}, vt = {}}, {}, {}
    for line in io.lines(path) do
        local word, rest = line:match("(%S+)%s+(.*)")
        if read_as[word] then
            local x, y, z = rest:match("(%S+)%s+(%S+)%s*(%S*)")
            table.insert(found[word], read_as[word](tonumber(x), tonumber(y), tonumber(z)))
        elseif word == "usemtl" then
            materials[#materials + 1] = {name = rest, first = #corners}
        elseif word == "f" then
            local face = {}
            for place, texcoord, normal in rest:gmatch("(%d+)/?(%d*)/?(%d*)") do
                face[#face + 1] = {found.v[tonumber(place)], found.vt[tonumber(texcoord)], found.vn[tonumber(normal)]}
            end
            for i = 3, #face do
                for _, corner in ipairs{face[1], face[i - 1], face[i]} do corners[#corners + 1] = corner end
            end
        end
    end

    local geometry, elements = Mesh.New(name).geometry, {}
    geometry:AllocVertexArray(#corners, false, false, true, 1, false, 0)
    geometry:AllocPrimitives(#materials, #corners)
    for i, material in ipairs(materials) do
        local following = materials[i + 1] and materials[i + 1].first or #corners
        geometry:SetPrimitive(i - 1, material.name, Graphics.BeginMode.kTriangles, following - material.first)
    end
    local vertices = geometry.vertex_array
    for i, corner in ipairs(corners) do
        elements[i] = i - 1
        vertices[i].position, vertices[i].texcoord0, vertices[i].normal = corner[1], corner[2], corner[3]
    end
    geometry.element_array = elements
    geometry.vertex_array = vertices
end
