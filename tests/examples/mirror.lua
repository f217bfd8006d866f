-- The cubes turn: sooner or later one is seen in the ball, and one in the picture on the wall.
local function gets_red(x, y)
    for time = 0, 3, 0.1 do
        App.stats.app_time = time
        wait(2)
        local seen = color(x, y)
        if seen.x > seen.z + 70 then return true end
    end
end
check("the ball mirrors the cubes", gets_red(0.5, 0.52))
check("the picture shows them from above", gets_red(0.33, 0.74))
