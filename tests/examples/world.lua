local road = App:GetScene("road")
local function comes_to(x) road:GetObject("walker").location.x = x wait(15) end
local function there(name) return App:GetScene(name) ~= nil end

wait(20)
check("it begins in the wood", there("wood") and not there("village"))
comes_to(50)
check("the village comes into sight", there("wood") and there("village"))
comes_to(100)
check("the wood is behind", not there("wood") and there("rocks"))

comes_to(0)
dofile("../plant.lua")
wait(20)
local count = road:GetObjectGroup("bushes").object_count
check("only the bushes nearby are there", count > 50 and count < 250)
