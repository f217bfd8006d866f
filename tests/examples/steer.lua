local player = App:GetScene("start"):GetObject("player")
hold("Right Up")
wait_for("two keys move it on a slant", function() return player.location.x > 0.1 and player.location.y > 0.1 end)
let_go("Right Up")
wait_for("it stops when they are let go", function()
    local x = player.location.x
    wait(5)
    return player.location.x == x
end)
drag(0.3, 0.5, 0.4, 0.5)
wait_for("the mouse turns it", function() return math.abs(player.rotation.z - 36) < 1 end)
