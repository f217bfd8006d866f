local scene = App:GetScene("start")
local player, light = scene:GetObject("player"), scene:GetObject("light")
local function mark(i) return scene:GetObject("mark " .. i) end
for i = 1, 2 do
    player.location = light.location
    wait_for("a light that is caught counts", function() return mark(i).visible end)
end
check("two are counted", not mark(3).visible)
check("the best score is kept", io.open(Utils:GetHome() .. "catch.txt"):read("*a") == "2")
