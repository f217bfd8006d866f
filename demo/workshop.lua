-- Makes the meshes, textures, joints and sounds of Untitled.tvb. They lie there ready-made: to change one, change it
-- here and put this line at the top of Untitled.tvb/.conf while the project plays once:
--
--     dofile("../workshop.lua")
local pi, sin, cos, sqrt = math.pi, math.sin, math.cos, math.sqrt
local floor, min, max = math.floor, math.min, math.max

-- Gives the name of an asset, which is in the library then.
local function find_asset(text, type)
    local name = text:match("^[^@]+")
    if not Lib:GetAsset(name, type) then Lib:AddAsset(text, type) end
    return name
end

-- Points with a normal and a place in the texture, and the triangles between them. While the shape has a
-- joint, new points follow that one of a skeleton.
local function new_shape() return {points = {}, triangles = {}} end

local function add_point(shape, position, normal, u, v)
    local points = shape.points
    points[#points + 1] = {position = position, normal = normal, texcoord = Vec2:Set(u, v),
                           joint = shape.joint}
    return #points - 1
end

-- The corners go around counter-clockwise.
local function add_quad(shape, a, b, c, d)
    for _, corner in ipairs{a, b, c, a, c, d} do shape.triangles[#shape.triangles + 1] = corner end
end

local function save_mesh(name, shape)
    local mesh = Mesh.New(find_asset(name, Asset.AssetType.kMesh))
    local geometry = mesh.geometry
    geometry:AllocVertexArray(#shape.points, shape.joint ~= nil, false, true, 1, false, 0)
    geometry:AllocPrimitives(1, #shape.triangles)
    geometry:SetPrimitive(0, "all", Graphics.BeginMode.kTriangles, #shape.triangles)
    geometry.element_array = shape.triangles
    local vertices = geometry.vertex_array
    for i, point in ipairs(shape.points) do
        vertices[i].position = point.position
        vertices[i].normal = point.normal
        vertices[i].texcoord0 = point.texcoord
        if point.joint then vertices[i].weight_index, vertices[i].weight_count = point.joint, 1 end
    end
    if shape.joint then -- the weights are one for each joint
        geometry:AllocWeights(shape.joint + 1)
        for i, weight in ipairs(geometry.weight_array) do weight.joint_index, weight.influence = i - 1, 1 end
    end
    geometry.vertex_array = vertices -- joins equal ones
    Asset.Save(mesh.asset)
    return mesh
end

-- A ring of points around the axis; the normal is that of the profile.
local function add_ring(shape, sides, radius, height, normal, u, v)
    local first = #shape.points
    for side = 0, sides do
        local x, y = cos(2 * pi * side / sides), sin(2 * pi * side / sides)
        add_point(shape, Vec3:Set(radius * x, radius * y, height),
                  Vec3:Normalize(Vec3:Set(normal[1] * x, normal[1] * y, normal[2])), u * side / sides, v)
    end
    return first
end

-- What a lathe makes of a profile, {radius, height} from the bottom to the top. Blunt corners become round.
-- The texture goes around the axis as often as repeats says.
local function add_turned(shape, sides, profile, repeats)
    local normals, lengths = {}, {0}
    for i = 1, #profile - 1 do
        local across, up = profile[i + 1][1] - profile[i][1], profile[i + 1][2] - profile[i][2]
        local length = sqrt(across * across + up * up)
        normals[i], lengths[i + 1] = {up / length, -across / length}, lengths[i] + length
    end
    local function ring(i, normal)
        return add_ring(shape, sides, profile[i][1], profile[i][2], normal, repeats or 1,
                        lengths[i] / lengths[#profile])
    end
    local below = ring(1, normals[1])
    for i = 2, #profile do
        local before, after = normals[i - 1], normals[i] or normals[i - 1]
        local is_round = before[1] * after[1] + before[2] * after[2] > 0.76
        local above = ring(i, is_round and {before[1] + after[1], before[2] + after[2]} or before)
        for side = 0, sides - 1 do
            add_quad(shape, below + side, below + side + 1, above + side + 1, above + side)
        end
        below = is_round and above or ring(i, after)
    end
    return shape
end

local function turned(sides, profile, repeats) return add_turned(new_shape(), sides, profile, repeats) end

-- Parts of profiles: an arc from one angle to another in degrees, and several parts as one.
local function arc(radius, height, size, from, to, steps)
    local profile = {}
    for i = 0, steps do
        local angle = math.rad(from + (to - from) * i / steps)
        profile[i + 1] = {max(radius + size * cos(angle), 0), height + size * sin(angle)}
    end
    return profile
end

local function join(...)
    local profile = {}
    for _, part in ipairs{...} do
        for _, place in ipairs(part) do profile[#profile + 1] = place end
    end
    return profile
end

-- A rod from a collar on the axis out and up.
local function arm(length, height, radius, collar)
    local shape, bend, sides = new_shape(), min(0.45, height / 2), 10
    local path = {{0, 0, 0}} -- place and direction
    for angle = 0, 90, 15 do
        local s, c = sin(math.rad(angle)), cos(math.rad(angle))
        path[#path + 1] = {length - bend + bend * s, bend - bend * c, angle}
    end
    path[#path + 1] = {length, height, 90}
    for i, place in ipairs(path) do
        local s, c = sin(math.rad(place[3])), cos(math.rad(place[3]))
        local ring = #shape.points
        for side = 0, sides do
            local angle = 2 * pi * side / sides
            local normal = Vec3:Set(-s * cos(angle), sin(angle), c * cos(angle))
            add_point(shape, Vec3:Add(Vec3:Set(place[1], 0, place[2]), Vec3:Mulf(normal, radius)), normal,
                      side / sides, i)
        end
        for side = 0, i > 1 and sides - 1 or -1 do
            local here = ring + side
            add_quad(shape, here, here + 1, here - sides, here - sides - 1)
        end
    end
    return add_turned(shape, 24, {{collar - 0.02, -0.06}, {collar, -0.04}, {collar, 0.04},
                                  {collar - 0.02, 0.06}, {radius, 0.06}})
end

-- Wheels mesh when their axes are as far apart as half of all their teeth are wide.
local kTooth, kThickness = 0.047, 0.1
local function gear(teeth)
    local radius = teeth * kTooth / 2
    local root, tip, rim = radius - 0.028, radius + 0.024, radius - 0.085
    local shape = turned(24, {{rim + 0.01, kThickness - 0.002}, {rim - 0.02, kThickness - 0.035},
                              {0.16, kThickness - 0.035}, {0.14, kThickness + 0.02}, {0, kThickness + 0.02}})
    local outline = {}
    for tooth = 0, teeth - 1 do
        for _, corner in ipairs{{-0.3, root}, {-0.14, tip}, {0.14, tip}, {0.3, root}} do
            local angle = (tooth + corner[1]) * 2 * pi / teeth
            outline[#outline + 1] = {Vec3:Set(cos(angle), sin(angle), 0), corner[2]}
        end
    end
    local up, top = Vec3:Set(0, 0, 1), Vec3:Set(0, 0, kThickness)
    for i, corner in ipairs(outline) do
        local following = outline[i % #outline + 1]
        local function at(corner, radius, height, normal)
            return add_point(shape, Vec3:Add(Vec3:Mulf(corner[1], radius), height), normal, 0, 1)
        end
        add_quad(shape, at(corner, rim, top, up), at(corner, corner[2], top, up),
                 at(following, following[2], top, up), at(following, rim, top, up))
        local edge = Vec3:Sub(Vec3:Mulf(following[1], following[2]), Vec3:Mulf(corner[1], corner[2]))
        local flank = Vec3:Normalize(Vec3:Cross(edge, up))
        local bottom = Vec3:Zero()
        add_quad(shape, at(corner, corner[2], bottom, flank), at(following, following[2], bottom, flank),
                 at(following, following[2], top, flank), at(corner, corner[2], top, flank))
    end
    return shape
end

-- Boards side by side, each cut from another place of the texture.
local function boards(count, width, length)
    local shape = new_shape()
    for board = 0, count - 1 do
        local function corner(u, v)
            return add_point(shape, Vec3:Set((v - 0.5) * length, (count / 2 - board - u) * width, 0),
                             Vec3:Set(0, 0, 1), u, board * 0.618 % 1 + v * length / 9)
        end
        add_quad(shape, corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1))
    end
    return shape
end

-- A square of cloth, woven closely enough to hang in folds.
local function cloth(size, threads)
    local shape = new_shape()
    for y = 0, threads do
        for x = 0, threads do
            local u, v = x / threads, y / threads
            add_point(shape, Vec3:Set((u - 0.5) * size, (v - 0.5) * size, 0), Vec3:Set(0, 0, 1), u, v)
            local here = #shape.points - 1
            if x > 0 and y > 0 then add_quad(shape, here - threads - 2, here - threads - 1, here, here - 1) end
        end
    end
    return shape
end

-- A moth that flies along Y. Its joints are the body, the left wing and the right one.
local kWingRoot = 0.06
local function moth()
    local shape = new_shape()
    shape.joint = 0
    add_turned(shape, 8, {{0, -0.42}, {0.07, -0.3}, {0.1, -0.1}, {0.12, 0.1}, {0.09, 0.22}, {0.08, 0.3},
                          {0, 0.38}})
    local function lay_down(way) return Vec3:Set(way.x, way.z, -way.y) end
    for _, point in ipairs(shape.points) do
        point.position, point.normal = lay_down(point.position), lay_down(point.normal)
        point.texcoord = Vec2:Set(0.04, 0.5) -- as pale as the wings
    end
    -- Outlines of the hind wing and the fore wing, from the body round to the body.
    local wings = {
        {{0, -0.2}, {0.14, -0.5}, {0.34, -0.66}, {0.54, -0.6}, {0.68, -0.4}, {0.72, -0.18}, {0.64, 0.02},
         {0, 0.06}},
        {{0, -0.06}, {0.4, -0.14}, {0.74, -0.1}, {0.88, 0.08}, {0.98, 0.32}, {1.04, 0.54}, {0.96, 0.6},
         {0.7, 0.54}, {0.36, 0.36}, {0, 0.16}},
    }
    for joint, side in ipairs{-1, 1} do
        shape.joint = joint
        for layer, outline in ipairs(wings) do
            local first = #shape.points
            for _, place in ipairs(outline) do
                local x, y = place[1], place[2]
                -- Both faces have the normal of the upper one: the material lets light through.
                add_point(shape, Vec3:Set(side * (kWingRoot + x), y, 0.012 * layer + 0.12 * x * (1 - x)),
                          Vec3:Normalize(Vec3:Set(side * 0.3 * (x - 0.5), 0, 1)), x / 1.1, y / 1.4 + 0.5)
            end
            for corner = first + 1, #shape.points - 2 do
                for _, i in ipairs{first, corner, corner + 1, first, corner + 1, corner} do
                    shape.triangles[#shape.triangles + 1] = i
                end
            end
        end
    end
    return shape
end

-- Each has a name, the joint that it hangs from and its place on the X axis.
local function save_joints(name, mesh, joints)
    local skeleton = Skeleton.New(find_asset(name, Asset.AssetType.kSkeleton))
    skeleton:AllocJoints(#joints)
    for i, joint in ipairs(joints) do
        skeleton:SetJoint(i - 1, joint[1], joint[2], Mat4:Translate(Mat4:Identity(), joint[3], 0, 0))
    end
    skeleton:SetMesh(mesh)
    Asset.Save(skeleton.asset)
end

-- An arm that stretches along X: two rods, the joints that they turn in and a hand without one.
local kRod = 2.3
local function lens_arm()
    local shape = new_shape()
    for joint, size in ipairs{0.17, 0.09, 0.05} do
        local count = #shape.points
        shape.joint = joint - 1
        add_turned(shape, 16, arc(0, 0, size, -90, 90, 10))
        if joint < 3 then add_turned(shape, 12, {{0.035, 0}, {0.028, kRod}}) end
        for i = count + 1, #shape.points do
            local point = shape.points[i]
            local place, normal = point.position, point.normal
            point.position = Vec3:Set(place.z + shape.joint * kRod, place.y, -place.x)
            point.normal = Vec3:Set(normal.z, normal.y, -normal.x)
        end
    end
    return shape
end

-- Changes the points that the shape has got since it had so many: sizes them along each axis, then moves them.
local function reshape(shape, count, size, way)
    for i = count + 1, #shape.points do
        local point = shape.points[i]
        point.position = Vec3:Add(Vec3:Mul(point.position, size), way)
        point.normal = Vec3:Normalize(Vec3:Div(point.normal, size))
    end
end

-- A beetle that walks along X, and the key that winds it up.
local function beetle()
    local shape = new_shape()
    local function add_ball(profile, size, way)
        local count = #shape.points
        add_turned(shape, 24, profile)
        reshape(shape, count, size, way)
    end
    add_ball(join({{0.85, 0}}, arc(0, 0.1, 1, 0, 90, 10)), Vec3:Set(0.38, 0.28, 0.22), Vec3:Set(0, 0, 0.05))
    local round = arc(0, 0, 1, -90, 90, 8)
    add_ball(round, Vec3:Set(0.12, 0.15, 0.1), Vec3:Set(0.38, 0, 0.12))
    for _, side in ipairs{-1, 1} do
        for _, x in ipairs{-0.22, 0.02, 0.26} do
            add_ball(round, Vec3:Set(0.035, 0.09, 0.05), Vec3:Set(x, side * 0.27, 0.05))
        end
    end
    return shape
end

local function key()
    local shape = turned(12, {{0.02, 0}, {0.02, 0.12}, {0, 0.12}})
    for _, side in ipairs{-1, 1} do
        local count = #shape.points
        add_turned(shape, 16, arc(0.07, 0, 0.022, 0, 360, 8))
        for i = count + 1, #shape.points do -- upright
            local point = shape.points[i]
            local place, normal = point.position, point.normal
            point.position = Vec3:Set(place.x + side * 0.08, -place.z, place.y + 0.17)
            point.normal = Vec3:Set(normal.x, -normal.z, normal.y)
        end
    end
    return shape
end

-- Numbers as 32 bits each, for data that is filled in as a whole.
local function integers(...)
    local bytes = {}
    for i, number in ipairs{...} do
        for place = 0, 3 do bytes[4 * i + place] = string.char(floor(number / 256 ^ place) % 256) end
    end
    return table.concat(bytes, "", 4)
end

local function floats(...)
    local bits = {}
    for i, number in ipairs{...} do
        local fraction, exponent = math.frexp(math.abs(number))
        bits[i] = number == 0 and 0 or
                      (exponent + 126) * 2 ^ 23 + floor((fraction * 2 - 1) * 2 ^ 23 + 0.5) + (number < 0 and 2 ^ 31 or 0)
    end
    return integers(unpack(bits))
end

-- Textures hold greys, of which materials make colours.
local function save_texture(name, width, height, grey, font)
    local texture = Texture.New(find_asset(name, Asset.AssetType.kTexture), Texture.TextureType[font and "kFont" or "kImage"])
    if font then font(texture.data.font) end
    local rows = {}
    for y = 1, height do
        local row = {}
        for x = 1, width do
            local value = grey((x - 0.5) / width, (y - 0.5) / height)
            row[x] = string.char(floor(min(max(value, 0), 1) * 255 + 0.5))
        end
        rows[y] = table.concat(row)
    end
    local image, sampler = texture.texmap, texture.sampler
    image.width, image.height, image.byte = width, height, 1
    Texmap.SetData(image, table.concat(rows), width * height)
    sampler.filter_min, sampler.filter_mag = Sampler.Filter.kLinearMipmapLinear, Sampler.Filter.kLinear
    Asset.Save(texture.asset)
end

local function mix(a, b, t) return a + (b - a) * t end

local function smoothstep(from, to, x)
    x = min(max((x - from) / (to - from), 0), 1)
    return x * x * (3 - 2 * x)
end

local function random(x, y, z) return sin(x * 127.1 + y * 311.7 + z * 74.7) * 43758.5453 % 1 end

-- Soft spots in space, from 0 to 1; every octave adds finer ones.
local function noise(x, y, z, octaves)
    local sum, weight = 0, 0.5
    for _ = 1, octaves do
        local fx, fy, fz = x % 1, y % 1, z % 1
        local x0, y0, z0 = x - fx, y - fy, z - fz
        fx, fy, fz = fx * fx * (3 - 2 * fx), fy * fy * (3 - 2 * fy), fz * fz * (3 - 2 * fz)
        local function edge(y, z)
            local left = random(x0, y, z)
            return left + (random(x0 + 1, y, z) - left) * fx
        end
        local low = mix(edge(y0, z0), edge(y0 + 1, z0), fy)
        local high = mix(edge(y0, z0 + 1), edge(y0 + 1, z0 + 1), fy)
        sum = sum + weight * mix(low, high, fz)
        x, y, z, weight = x * 2.03, y * 2.03, z * 2.03, weight / 2
    end
    return sum / (1 - weight * 2)
end

-- Hands the function a place on a circle, where a texture's right edge meets its left one.
local function around(turn, radius) return cos(2 * pi * turn) * radius, sin(2 * pi * turn) * radius end

local function on_ball(grey)
    return function(u, v)
        local height = sin((v - 0.5) * pi)
        local x, y = around(u, sqrt(1 - height * height))
        return grey(x, y, height)
    end
end

local function earth(x, y, z)
    local height = noise(x * 1.7 + 5.2, y * 1.7 + 2.6, z * 1.7 + 9.1, 6)
    if math.abs(z) + height * 0.3 > 1.05 then return 1 end -- ice
    return height < 0.5 and height * 0.66 or 0.62 + (height - 0.5) * 1.2
end

local function rock(x, y, z)
    return smoothstep(0.25, 0.75, noise(x * 3 + 3.1, y * 3 + 7.7, z * 3 + 1.3, 6))
end

local function clouds(x, y, z)
    local swirl = noise(x * 2 + 8.3, y * 2 + 4.4, z * 6 + 2.2, 5)
    return 0.5 + 0.32 * sin(z * 17 + swirl * 5) + (swirl - 0.5) * 0.5
end

-- One board; the grain runs upwards.
local function wood(u, v)
    local x, y = around(v, 1)
    local ring = (noise(x * 1.5 + 3, y * 1.5 + 1, u * 1.2, 2) * 1.3 + u * 4) % 1
    local grain = noise(x * 6, y * 6, u * 40, 3)
    local pores = smoothstep(0.62, 0.75, noise(x * 14 + 9, y * 14, u * 110, 2))
    local gap = smoothstep(0, 0.014, u) * smoothstep(0, 0.014, 1 - u)
    return (0.06 + 0.2 * ring * ring + 0.6 * grain - 0.15 * pores) * mix(0.1, 1, gap)
end

local function metal(u, v)
    local x, y = around(u, 1)
    local a, b = around(v, 1)
    return mix(noise(x * 2, y * 2, v * 90, 3), noise(x + 5, y + 3, a + b, 4), 0.5)
end

-- A twelfth of the round chart, from its rim to its middle.
local kPlanets = {venus = 2.1, earth = 3.5, mars = 4.8, saturn = 6.5}
local function chart(u, v)
    local radius, ink = 8 * (1 - v), 0
    local function draw(distance, width)
        ink = max(ink, 1 - smoothstep(width, width + 0.02, math.abs(distance)))
    end
    for _, orbit in pairs(kPlanets) do draw(radius - orbit, 0.012) end
    for _, ring in ipairs{7, 7.45, 7.8} do draw(radius - ring, 0.02) end
    for _, marks in ipairs{{30, 7.45, 7.6}, {6, 7.45, 7.8}, {1, 1.5, 7.8}} do
        local count, from, to = unpack(marks)
        local turn = (u * count + 0.5) % 1 - 0.5
        if from < radius and radius < to then draw(turn / count * radius * pi / 6, 0.012) end
    end
    local x, y = around(u, radius)
    local paper, fibre = noise(x / 5, y / 5, radius * 1.2, 5), noise(x * 4, y * 4, radius * 20, 2)
    return mix(0.31 + 0.5 * paper + 0.12 * fibre, 0.05, ink)
end

-- A moth's wing, from the body outwards and from back to front: scales, dark bands and an eye.
local function wing(u, v)
    local x, y = u * 1.1, (v - 0.5) * 1.4
    local out = sqrt(x * x + y * y) + 0.05 * noise(u * 9, v * 9, 1, 2)
    local function band(at, width) return 1 - smoothstep(width / 2, width, math.abs(out - at)) end
    local eye = sqrt((x - 0.55) ^ 2 + (y - 0.22) ^ 2)
    local dark = max(0.55 * band(0.42, 0.05), 0.7 * band(0.82, 0.06), 0.9 * (1 - smoothstep(0.05, 0.08, eye)))
    return (0.8 + 0.3 * (noise(u * 30, v * 8, 4, 3) - 0.5)) * (1 - dark)
end

-- The capitals of the planets' names as an engraver cuts them: strokes of one width, in a height of 1.
local engraved = {
    A = {{{0, 0}, {0.4, 1}, {0.8, 0}}, {{0.13, 0.32}, {0.67, 0.32}}},
    E = {{{0.5, 0}, {0, 0}, {0, 1}, {0.5, 1}}, {{0, 0.52}, {0.43, 0.52}}},
    H = {{{0, 0}, {0, 1}}, {{0.66, 0}, {0.66, 1}}, {{0, 0.52}, {0.66, 0.52}}},
    M = {{{0, 0}, {0.13, 1}, {0.46, 0.18}, {0.79, 1}, {0.92, 0}}},
    N = {{{0, 0}, {0, 1}, {0.7, 0}, {0.7, 1}}},
    O = {arc(0.5, 0.5, 0.5, 0, 360, 40)},
    R = {join({{0, 0}, {0, 1}, {0.29, 1}}, arc(0.29, 0.75, 0.25, 80, -90, 14), {{0, 0.5}}), {{0.27, 0.5}, {0.58, 0}}},
    S = {join(arc(0.27, 0.755, 0.245, 25, 270, 20), arc(0.27, 0.255, 0.255, 90, -155, 20))},
    T = {{{0, 1}, {0.66, 1}}, {{0.33, 1}, {0.33, 0}}},
    U = {join({{0, 1}}, arc(0.33, 0.33, 0.33, 180, 360, 20), {{0.66, 1}})},
    V = {{{0, 1}, {0.38, 0}, {0.76, 1}}},
}

local function distance_to_line(x, y, from, to)
    local dx, dy = to[1] - from[1], to[2] - from[2]
    local way = min(max(((x - from[1]) * dx + (y - from[2]) * dy) / (dx * dx + dy * dy), 0), 1)
    return sqrt((x - from[1] - way * dx) ^ 2 + (y - from[2] - way * dy) ^ 2)
end

-- The letters stand in a row from left to right, as distances: 1 on a stroke, 0 as far from it as the margin is
-- wide. Sizes are in pixels.
local function save_letters(name, letters, height, margin, spacing)
    local places, glyphs, width, first, last = {}, {}, 0, ("A"):byte() - 1
    for code = ("A"):byte(), ("Z"):byte() do
        local strokes, right = letters[string.char(code)], 0
        for _, stroke in ipairs(strokes or {}) do
            for _, point in ipairs(stroke) do right = max(right, point[1]) end
        end
        if strokes then
            places[#places + 1] = {code = code, strokes = strokes, left = width + margin, right = right}
            width, last = width + math.ceil(right * height) + 2 * margin, code
        end
    end
    local function ink(u, v)
        local x, y, distance = u * width, v * (height + 2 * margin) - margin, 1
        for _, place in ipairs(places) do
            local left, right = place.left - margin, place.left + place.right * height + margin
            for _, stroke in ipairs(left < x and x < right and place.strokes or {}) do
                for i = 2, #stroke do
                    distance = min(distance, distance_to_line((x - place.left) / height, y / height, stroke[i - 1],
                                                              stroke[i]))
                end
            end
        end
        return 1 - distance * height / margin
    end
    for code = first, last do glyphs[code] = ("\0"):rep(36) end
    for _, place in ipairs(places) do
        local right = math.ceil(place.right * height)
        glyphs[place.code] = integers(-margin, height + margin, right + margin, -margin) ..
                                 floats((place.left - margin) / width, (place.left + right + margin) / width, 1, 0,
                                        place.right * height + spacing)
    end
    return save_texture(name, width, height + 2 * margin, ink, function(font)
        font.size, font.ascender, font.tab_spaces = height * 1.5, height * 0.25, 4
        font.ascii_start, font.ascii_count = first, last - first + 1
        Font.SetData(font, table.concat(glyphs, "", first, last), 36 * font.ascii_count)
    end)
end

-- Samples lie between -1 and 1. The program oggenc packs them.
local kRate = 44100
local function save_sound(name, seconds, sample)
    local sound, path, bytes = SoundBuffer.New(find_asset(name, Asset.AssetType.kSoundBuffer)), os.tmpname(), {}
    for i = 1, seconds * kRate do
        local value = floor(sample((i - 1) / kRate) * 32767) % 65536
        bytes[i] = string.char(value % 256, floor(value / 256))
    end
    local file = io.open(path, "wb")
    file:write(table.concat(bytes))
    file:close()
    os.execute(("oggenc -Q -r -C 1 -R %d --serial 1 -o %s.ogg %s"):format(kRate, path, path))
    sound.stream:Load(path .. ".ogg")
    os.remove(path)
    os.remove(path .. ".ogg")
    sound:BuildInfo()
    Asset.Save(sound.asset)
end

-- What is struck hums at several pitches, the higher ones for a shorter time.
local function strike(time, pitch, partials, fading)
    if time < 0 then return 0 end
    local sum = 0
    for _, partial in ipairs(partials) do
        sum = sum + sin(2 * pi * pitch * partial * time) * math.exp(-fading * partial * time) / #partials
    end
    return sum * min(time * 2000, 1)
end

-- The clockwork's second: one tooth falls and then, a little lower, the next.
local function tick(time)
    local brass = {1, 1.47, 2.09, 3.4}
    return strike(time - 0.05, 1700, brass, 60) + strike(time - 0.55, 1350, brass, 60)
end

local function bell(time)
    return strike(time, 392, {0.5, 1, 1.19, 1.5, 2, 2.67, 4.1}, 3) * smoothstep(1.5, 1, time)
end

save_sound("sounds/tick@81", 1, tick)
save_sound("sounds/bell@82", 1.5, bell)

save_texture("textures/metal@51", 128, 128, metal)
save_texture("textures/wood@52", 128, 256, wood)
save_texture("textures/chart@53", 128, 512, chart)
save_texture("textures/earth@54", 256, 128, on_ball(earth))
save_texture("textures/rock@55", 256, 128, on_ball(rock))
save_texture("textures/clouds@56", 256, 128, on_ball(clouds))
save_texture("textures/wing@57", 64, 64, wing)
save_letters("textures/letters@120", engraved, 40, 12, 18)

local stand = join(
    {{1.68, 0}, {1.68, 0.05}, {1.78, 0.05}}, arc(1.72, 0.11, 0.08, 0, 80, 4),
    {{1.5, 0.24}, {1.46, 0.3}, {0.34, 0.3}}, arc(0.34, 0.43, 0.12, 265, 180, 3),
    {{0.19, 0.6}, {0.19, 2.05}}, arc(0.17, 2.15, 0.1, -80, 80, 6),
    {{0.13, 2.3}, {0.11, 2.5}, {0.12, 2.75}, {0.17, 3}, {0.2, 3.15}, {0.18, 3.3}, {0.1, 3.42}},
    arc(0.1, 3.5, 0.06, -80, 80, 4), {{0.1, 3.62}, {0.2, 3.74}, {0.34, 3.84}, {0.4, 3.95}, {0.36, 3.95}})
-- Its two faces meet at the rim, so that it can break.
local bowl = join({{0, 0.02}, {0.2, 0.02}, {0.2, 0}, {0.25, 0}}, arc(0, 0.62, 0.62, -65, -15, 8),
                  arc(0, 0.62, 0.57, -13, -90, 12))
local ring = {{2.1, 0}, {2.1, 0.012}, {1.3, 0.012}, {1.3, -0.012}, {2.1, -0.012}, {2.1, 0}}

save_mesh("meshes/boards@61", boards(80, 1.2, 110))
save_mesh("meshes/chart@62", turned(120, {{8, 0}, {8, 0.02}, {0, 0.02}}, 12))
save_mesh("meshes/stand@63", turned(32, stand))
save_mesh("meshes/shaft@64", turned(16, {{0.07, 0}, {0.07, 0.88}, {0.05, 0.92}, {0, 0.92}}))
save_mesh("meshes/ball@65", turned(40, arc(0, 0, 1, -90, 90, 20)))
save_mesh("meshes/ring@66", turned(48, ring))
save_mesh("meshes/arm_venus@67", arm(kPlanets.venus, 0.65, 0.045, 0.27))
save_mesh("meshes/arm_earth@68", arm(kPlanets.earth, 0.8, 0.045, 0.27))
save_mesh("meshes/arm_mars@69", arm(kPlanets.mars, 0.95, 0.045, 0.27))
save_mesh("meshes/arm_saturn@70", arm(kPlanets.saturn, 1.1, 0.045, 0.27))
save_mesh("meshes/arm_moon@71", arm(0.8, 0.4, 0.025, 0.1))
for i, teeth in ipairs{12, 16, 24, 32, 36} do
    save_mesh("meshes/gear" .. teeth .. "@" .. 71 + i, gear(teeth))
end
save_mesh("meshes/cloth@79", cloth(2.2, 12))
save_joints("meshes/moth@78", save_mesh("meshes/moth@77", moth()),
            {{"body", -1, 0}, {"left wing", 0, -kWingRoot}, {"right wing", 0, kWingRoot}})
save_mesh("meshes/beetle@89", beetle())
save_mesh("meshes/key@90", key())
save_mesh("meshes/bowl@130", turned(32, bowl))
save_joints("meshes/lens_arm@104", save_mesh("meshes/lens_arm@103", lens_arm()),
            {{"upper", -1, 0}, {"lower", 0, kRod}, {"hand", 1, 2 * kRod}})
save_mesh("meshes/lens@101", turned(48, arc(1, 0, 0.05, 0, 360, 10)))
save_mesh("meshes/glass@102", turned(48, {{0.98, 0}, {0, 0}}))
