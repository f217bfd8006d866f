local scene = App:GetScene("start")
local hero, crate, lift = scene:GetObject("hero"), scene:GetObject("crate"), scene:GetObject("lift")
local function put(x, y, z)
    hero.location = Vec3:Set(x, y, z)
    wait(20)
end

press("space", 10)
check("he jumps", hero.location.z > 1.5)
press("space", 15)
check("he doesn't jump in the air", hero.location.z < 1.5)

put(6, 5, 2.5)
local height = hero.location.z
wait(40)
check("he stands on a slope", math.abs(hero.location.z - height) < 0.01)

put(crate.location.x, 2, 0.9)
hold("Up")
local before = crate.location.y
wait_for("he pushes crates", function() return crate.location.y > before + 1 end)
let_go("Up")

put(0, 0, 0.9)
drag(0.5, 0.5, 0.75, 0.5)
hold("Up")
wait_for("he walks where the camera looks", function() return hero.location.x > 2 end)
let_go("Up")
check("and nowhere else", math.abs(hero.location.y) < 0.5)

put(lift.location.x, lift.location.y, lift.location.z + 1)
wait(200)
check("the lift takes him along", Vec3:Distance(hero.location, lift.location) < 1.3)
press("space", 30)
check("also while he jumps", Vec3:Distance(hero.location, lift.location) < 1.3)
