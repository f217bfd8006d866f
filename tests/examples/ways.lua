local walker = App:GetScene("yard"):GetObject("walker")
local highest = -5
local function walks_until(arrives)
    for _ = 1, 400 do
        local place = walker.model_matrix.r3
        if arrives(place) then return true end
        highest = math.max(highest, place.y)
        wait(1)
    end
end

check("the walker comes past a lamp", walks_until(function(place) return place.x > -2.5 end))
local lamp = color(0.385, 0.42)
check("which burns then", lamp.x > 250 and lamp.y > 200)
check("it comes in", walks_until(function(place) return place.x > -0.1 end))
lamp = color(0.385, 0.42)
check("the lamp is out", lamp.y < 150)
click(0.7, 0.4)
check("it goes where the mouse points", walks_until(function(place) return place.x > 4 end))
check("it goes around the wall", highest > 3)
