local walker = App:GetScene("yard"):GetObject("walker")
local highest = -5
local function walk_until(what, arrives)
    wait_for(what, function()
        local place = walker.model_matrix.r3
        highest = math.max(highest, place.y)
        return arrives(place)
    end)
end

walk_until("the walker comes past a lamp", function(place) return place.x > -2.5 end)
local function get_lamp() return color(0.385, 0.42) end
wait_for("which burns then", function() return get_lamp().x > 250 and get_lamp().y > 200 end)
walk_until("it comes in", function(place) return place.x > -0.1 end)
wait_for("the lamp is out", function() return get_lamp().y < 150 end)
click(0.7, 0.4)
walk_until("it goes where the mouse points", function(place) return place.x > 4 end)
check("it goes around the wall", highest > 3)
