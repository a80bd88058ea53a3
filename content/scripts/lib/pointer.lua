-- What the player points with: the mouse and its left button, or his first finger.
local input = Engine.Input
local LEFT, MOUSE = 0, -1

local pointer = {}

local function finger() return input.TouchCount > 0 and input.GetTouch(0) or nil end

function pointer.wasPressed()
    local touch = finger()
    return input.GetMouseButtonDown(LEFT) or touch ~= nil and touch.Phase == Engine.TouchPhase.Began
end

-- Whether he presses something, or has let it go in this frame.
function pointer.isPressed()
    return input.GetMouseButton(LEFT) or input.GetMouseButtonUp(LEFT) or input.TouchCount > 0
end

-- Where he points, in pixels.
function pointer.getPosition()
    local touch = finger()
    return touch and touch.Position or input.MousePosition
end

-- Also over the panels of those who build the game.
function pointer.isOverWindow()
    local touch = finger()
    return Engine.EventSystem.Current:IsPointerOver(touch and touch.Id or MOUSE) or
        Engine.Gui.Covers(pointer.getPosition())
end

return pointer
