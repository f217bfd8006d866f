local function is_shown(i) return App:GetScene("start"):GetObject("mark " .. i).visible end
check("the best score is known in the next game", is_shown(2) and not is_shown(3))
