local garden = App:GetScene("garden")
local ball, head = garden:GetObject("ball"), garden:GetObject("head")
local function is_close() -- the flower's stem leaves the picture at its lower edge
    local edge = color(0.5, 0.02)
    return edge.y > edge.x
end
local function get_height() return head.model_matrix.r3.z end

check("the flower is close", is_close())
wait_for("the ball flies", function() return ball.location.z > 2 end)
wait_for("it comes down", function() return ball.location.z < 0.8 end)
wait_for("the picture glides away", function() return App.stats.app_time > 5 and not is_close() end)
check("the flower stands", get_height() > 3.5)
hold("space")
wait_for("it bows", function() return get_height() < 3 end)
let_go("space")
wait_for("it stands up again", function() return get_height() > 3.5 end)
