-- The player's pointer: the mouse with its left button, or the first finger on a touch screen.
local input = Engine.Input
-- The number of the left mouse button, and the ID that the event system uses for the mouse.
local LEFT_BUTTON, MOUSE_ID = 0, -1

local pointer = {}

local function getFinger() return input.TouchCount > 0 and input.GetTouch(0) or nil end

-- Returns whether the player has pressed the button or touched the screen in this frame.
function pointer.wasPressed()
    local finger = getFinger()
    return input.GetMouseButtonDown(LEFT_BUTTON) or finger ~= nil and finger.Phase == Engine.TouchPhase.Began
end

-- Returns whether the player holds the button or touches the screen, or has released the button in this frame.
function pointer.isPressed()
    return input.GetMouseButton(LEFT_BUTTON) or input.GetMouseButtonUp(LEFT_BUTTON) or input.TouchCount > 0
end

-- Returns the position in pixels.
function pointer.getPosition()
    local finger = getFinger()
    return finger and finger.Position or input.MousePosition
end

-- Returns whether the pointer is over a window, or over a panel for developers.
function pointer.isOverWindow()
    local finger = getFinger()
    local isOverWindow = Engine.EventSystem.Current:IsPointerOver(finger and finger.Id or MOUSE_ID)
    return isOverWindow or Engine.Gui.Covers(pointer.getPosition())
end

return pointer
