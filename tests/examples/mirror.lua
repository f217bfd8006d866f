-- The cubes turn: within a while one is seen in the ball, and one in the picture on the wall.
local function is_red_soon(x, y)
    for _ = 1, 300 do
        local seen = color(x, y)
        if seen.x > seen.z + 70 then return true end
        wait(1)
    end
end
check("the ball mirrors the cubes", is_red_soon(0.5, 0.52))
check("the picture shows them from above", is_red_soon(0.33, 0.74))
