local road = App:GetScene("road")
local function go_to(x) road:GetObject("walker").location.x = x end
local function there(name) return App:GetScene(name) ~= nil end
local function soon(holds)
    for _ = 1, 300 do
        if holds() then return true end
        wait(1)
    end
end

check("it begins in the wood", soon(function() return there("wood") end) and not there("village"))
press("Up", 10)
check("the walker goes on", road:GetObject("walker").location.x > 1)
go_to(50)
check("the village comes into sight", soon(function() return there("village") end) and there("wood"))
go_to(100)
check("the wood is behind", soon(function() return there("rocks") and not there("wood") end))

go_to(0)
local plant = io.open("../plant.lua"):read("*a"):gsub("Asset.Save%b()", "") -- nothing is saved while it plays
assert(loadstring(plant))()
local function count() return road:GetObjectGroup("bushes").object_count end
check("the bushes nearby are there", soon(function() return count() > 50 end))
wait(10)
check("the others aren't", count() < 250)
