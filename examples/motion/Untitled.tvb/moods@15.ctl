local moods = Controller.New("moods")
moods:AddVariable("is_shy@1", Variable.VariableType.kBool)
local layer = moods:AddActionLayer("all")
layer.enabled, layer.weight = true, 1

local function add_state(action)
    local state = layer:AddActionClip(action, ActionClip.ClipType.kSingle)
    state:SetMotion(action, 1)
    return state
end
local function link(from, to, seconds, is_shy)
    local change = layer:AddTransition("")
    change:SetLink(from, to)
    change.enabled, change.immediate, change.duration = true, true, seconds
    change:AddCondition()
    change:SetCondition(0, 1, Graphics.StencilFunction.kEqual, false, is_shy)
end
local sway, bow = add_state("sway"), add_state("bow")
layer:SetEntry(sway)
link(sway, bow, 0.6, 1)
link(bow, sway, 1.5, 0)
