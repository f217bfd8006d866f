local function count_ink()
    local count = 0
    for x = 0.25, 0.75, 0.002 do
        for y = 0.37, 0.64, 0.01 do
            if color(x, y).x < 180 then count = count + 1 end
        end
    end
    return count
end
App.stats.app_time = 0.5
wait(2)
local early = count_ink()
App.stats.app_time = 60
wait(2)
check("there are some letters at first, and more later", early > 5 and count_ink() > 2 * early)
