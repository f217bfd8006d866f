local function go_on() press("Right", 2) wait(5) end
local function scene_at(name) return App:GetScene(name) end

wait(60)
local tower = scene_at("tower")
local top = tower:GetObjectAt(tower.object_count - 1)
check("the tower stands", math.abs(top.location.z - 4.56) < 0.1)
press("space", 2)
wait_for("the ball fells it", function() return top.location.z < 1.5 end)

go_on()
check("the next level has come and the first has gone", scene_at("door") and not scene_at("tower"))
local door = scene_at("door"):GetObject("door")
wait(30)
check("the door is shut", math.abs(door.rotation.z) < 5)
press("space", 2)
wait_for("the ball opens it", function() return math.abs(door.rotation.z) > 30 end)

go_on()
wait(60)
local hem = color(0.5, 0.45)
check("the cloth hangs there", hem.x > 1.5 * hem.z)

go_on()
local block = scene_at("block"):GetObject("block").data.fracturedmesh
wait(30)
check("the block is whole", not block.fractured)
press("space", 2)
wait_for("the ball breaks it", function() return block.fractured end)
