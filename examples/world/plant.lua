-- Plants 400 bushes along the road. To run it, put this line at the end of Untitled.tvb/.conf while the project plays
-- once:  dofile("../plant.lua")
local road = Lib:GetScene("road")
local bushes = road:AddObjectGroup("bushes")
for i = 1, 400 do
    local place = Vec3:Set(0.45 * i - 20, (i % 2 * 2 - 1) * (16 + 7 * i % 30), 0)
    local bush = add_thing(road, "bush", "ball", "leaf", place, Vec3:Set(0.8, 0.8, 0.6))
    bush:Update(false, false)
    bushes:AddObject(bush)
end

local grid = bushes:AddGrid()
grid:Build(ObjectCell.kPlates, 20) -- squares of 20 by 20 units
grid:SetViewer(road:GetObject("camera"), ObjectGrid.ViewerMethod.kGlobe, 0, 0, 60)
Asset.Save(road.asset)
