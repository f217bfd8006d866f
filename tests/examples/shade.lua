-- The sun rises again after all has been let go.
App:UnloadScene("start")
Lib:Clean()
App:LoadScene("start", false)

-- The balls go round. Their shadows pass over the ground, and over a pillar.
local function is_shady(x, y)
    App.stats.app_time = App.stats.app_time + 0.1 -- faster
    local seen = color(x, y)
    return seen.x < 180 and seen.x < 2 * seen.z -- balls are redder
end
for name, place in pairs{ground = {0.76, 0.25}, pillar = {0.48, 0.21}} do
    wait_for("a shadow comes over the " .. name, function() return is_shady(unpack(place)) end)
    wait_for("it moves on", function() return not is_shady(unpack(place)) end)
end
