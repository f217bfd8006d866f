local road = App:GetScene("road")
local function go_to(x) road:GetObject("walker").location.x = x end
local function there(name) return App:GetScene(name) ~= nil end

wait_for("it begins in the wood", function() return there("wood") end)
check("the village is far", not there("village"))
press("Up", 10)
check("the walker goes on", road:GetObject("walker").location.x > 1)
go_to(50)
wait_for("the village comes into sight", function() return there("village") and there("wood") end)
go_to(100)
wait_for("the wood is behind", function() return there("rocks") and not there("wood") end)

go_to(0)
local plant = io.open("../plant.lua"):read("*a"):gsub("Asset.Save%b()", "") -- nothing is saved while it plays
assert(loadstring(plant))()
local function count() return road:GetObjectGroup("bushes").object_count end
wait_for("the bushes nearby are there", function() return count() > 50 end)
wait(10)
check("the others aren't", count() < 250)
