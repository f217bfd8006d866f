local garden = App:GetScene("garden")
local ball, head = garden:GetObject("ball"), garden:GetObject("head")
local function soon(holds)
    for _ = 1, 600 do
        if holds() then return true end
        wait(1)
    end
end
local function is_close() -- the flower's stem leaves the picture at its lower edge
    local edge = color(0.5, 0.02)
    return edge.y > edge.x
end
local function get_height() return head.model_matrix.r3.z end

check("the flower is close", is_close())
check("the ball flies", soon(function() return ball.location.z > 2 end))
check("and comes down", soon(function() return ball.location.z < 0.8 end))
check("the picture glides away", soon(function() return App.stats.app_time > 5 end) and not is_close())
check("the flower stands", get_height() > 3.5)
os.execute("xdotool keydown space")
check("it bows", soon(function() return get_height() < 3 end))
os.execute("xdotool keyup space")
check("it stands up again", soon(function() return get_height() > 3.5 end))
