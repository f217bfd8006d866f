local scene = App:GetScene("start")
while scene:GetObject("fire").data.particlesystem:GetActiveParticleCount() < 60 do wait(1) end
wait_for("the fire glows", function()
    local fire = color(0.5, 0.45)
    return fire.x > 200 and fire.x > fire.z + 50
end)
check("the night is dark", color(0.05, 0.95).x < 60)
local crackling = hear()
check("it crackles ahead", crackling.left > 0.005 and math.abs(crackling.left / crackling.right - 1) < 0.1)
App.listener.gain = 0
local spray = scene:GetObject("spray").data.particlesystem
check("no wood has been put on", spray:GetActiveParticleCount() == 0)
press("space", 5)
wait_for("wood that is put on sprays sparks", function() return spray:GetActiveParticleCount() > 50 end)
