-- A game in which one of everything comes, changes and goes, all the time.
S = {turn = 0, copies = {}}
function OnUpdate()
    S.turn = S.turn + 1
    local scn, turn = App:GetScene("main"), S.turn
    if turn % 20 == 1 then
        local originals = {}
        for i = 0, scn.object_count - 1 do
            local object = scn:GetObjectAt(i)
            -- A grid takes its members away by itself.
            if object.uid > 100 and object.uid < 201 and not object.name:find("rock") then
                table.insert(originals, object)
            end
        end
        for _, object in ipairs(originals) do S.copies[#S.copies + 1] = object:Duplicate(32767) end
    elseif turn % 20 == 8 then
        for _, copy in ipairs(S.copies) do
            pcall(function() copy.location = Vec3:Set(turn % 3, 0, 0) copy:Update(true, true) end)
        end
    elseif turn % 20 == 15 then
        for _, copy in ipairs(S.copies) do pcall(scn.RemoveObject, scn, copy, false) end
        S.copies = {}
    end
end
