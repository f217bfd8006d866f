local function count_ink(left, right)
    local count = 0
    for x = left, right, 0.002 do
        for y = 0.37, 0.64, 0.01 do
            if color(x, y).x < 180 then count = count + 1 end
        end
    end
    return count
end
local text = App:GetScene("start"):GetObject("text").data.text
check("the letters come one by one", text.display_count < #text.string)
while text.display_count < 10 do wait(1) end
local few = count_ink(0.25, 0.75)
while text.display_count < 40 do wait(1) end
check("there are some at first, and more later", few > 10 and count_ink(0.25, 0.75) > 2 * few)
