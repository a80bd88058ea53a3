-- Turns the camera while the player drags with the right mouse button or a finger.
--
-- The client reports drags that begin on the scene. Names and messages are above the scene, and receive clicks; the
-- player can begin a drag on them, too, which this module notices by itself.
local camera = require("play.camera")
local loadingScreen = require("loadingScreen")
local events = require("events")
local pointer = require("pointer")

local input = Engine.Input
local RIGHT_BUTTON = 1

local drag = {}
-- Where the mouse was in the last frame, during a drag that the client doesn't report. Otherwise nil.
local lastPosition

-- Returns whether the player holds the right mouse button, or has released it in this frame. The movement of this frame
-- happened before that.
local function isButtonUsed() return input.GetMouseButton(RIGHT_BUTTON) or input.GetMouseButtonUp(RIGHT_BUTTON) end

local function turn(movement)
    if loadingScreen.coversScene() then return end
    -- This hides the pointer until the player releases the button.
    if input.GetMouseButton(RIGHT_BUTTON) and movement:Length() > 0 then input.IsTurning = true end
    if isButtonUsed() or input.TouchCount > 0 then camera.turn(movement.X, movement.Y) end
end

-- Runs in each frame in which no window covers the game.
function drag.step()
    local position = input.MousePosition
    local isStarting = input.GetMouseButtonDown(RIGHT_BUTTON) and pointer.isOverWindow() and not Engine.Gui.Covers(position)
    if isStarting then lastPosition = position end
    if not isButtonUsed() then lastPosition = nil end
    if not lastPosition then return end
    turn(position - lastPosition)
    lastPosition = position
end

events.listen(events.DRAG, function(movement)
    lastPosition = nil
    turn(movement)
end)

return drag
