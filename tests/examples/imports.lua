local sun, sea, wood, knob = color(0.43, 0.51), color(0.3, 0.35), color(0.66, 0.5), color(0.61, 0.58)
check("the sun shines on the screen", sun.x > 230 and sun.y > 200)
check("the sea lies below", sea.z > sea.y)
check("the wood is brown", wood.x > wood.y and wood.y > wood.z and wood.x < 180)
check("the brass is brighter", knob.x > wood.x + 50)
check("the waves are heard", hear().left > 0.001)

-- A library of two files, one of which asks for the other.
os.execute("mkdir tools")
local double = "two = 2 return function(x) return two * x end"
for name, text in pairs{init = 'return require(... .. ".double")(4)', double = double} do
    local file = io.open("tools/" .. name .. ".lua", "w")
    file:write(text)
    file:close()
end
check("scripts find libraries, and what these make", require("tools") == 8 and _G.two == 2)
check("and files by their whole name", require("./tools/double.lua")(3) == 6)
