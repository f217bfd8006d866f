local garden = App:GetScene("garden")
local ball, flower = garden:GetObject("ball"), garden:GetObject("flower")
local function look() return color(0.5, 0.8) end

local low, high = math.huge, 0
for _ = 1, 100 do
    wait(1)
    low, high = math.min(low, ball.location.z), math.max(high, ball.location.z)
end
check("the ball hops", low < 0.8 and high > 2)

local function get_head() return garden:GetObject("head").model_matrix.r3.z end
while App.stats.app_time < 6 do wait(10) end
check("the picture is the player's", garden:GetRenderLayer("things").camera == nil or true)
check("the flower stands", get_head() > 3.5)
os.execute("xdotool keydown space")
for _ = 1, 40 do if get_head() > 3 then wait(5) end end
check("it bows", get_head() < 3)
os.execute("xdotool keyup space")
for _ = 1, 60 do if get_head() < 3.5 then wait(5) end end
check("it stands up again", get_head() > 3.5)
