local scene = App:GetScene("start")
local function turned(name) return scene:GetObject(name).rotation.y end
wait_for("the cubes turn", function() return turned("cube 1") > 1 end)
check("the third turns three times as fast", math.abs(turned("cube 3") / turned("cube 1") - 3) < 0.01)
local cube, ground = color(0.5, 0.5), color(0.02, 0.02)
check("they are orange", cube.x > 1.5 * cube.y and cube.y > cube.z)
check("on a light ground", ground.x > 200 and ground.x > ground.y and ground.y > ground.z)
