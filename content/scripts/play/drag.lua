-- The player looks about by dragging, with the right button or a finger. The scene tells of drags that begin where nothing lies above
-- it. Names and messages do lie there, and stop clicks; who looks about may begin on them, too.
local camera = require("play.camera")
local loadingScreen = require("loadingScreen")
local events = require("events")
local pointer = require("pointer")

local input = Engine.Input
local RIGHT = 1

local drag = {}
-- Where the mouse was last, while the scene doesn't tell of it.
local last

local function turn(way)
    if loadingScreen.coversScene() then return end
    local isTurning = input.GetMouseButton(RIGHT)
    if isTurning and way:Length() > 0 then input.IsTurning = true end
    if isTurning or input.TouchCount > 0 then camera.turn(way.X, way.Y) end
end

-- Each frame in which no window lies over the game.
function drag.step()
    local place = input.MousePosition
    if input.GetMouseButtonDown(RIGHT) and pointer.isOverWindow() and not Engine.Gui.Covers(place) then last = place end
    if not input.GetMouseButton(RIGHT) then last = nil end
    if not last then return end
    turn(place - last)
    last = place
end

events.listen(events.DRAG, function(way)
    last = nil
    turn(way)
end)

return drag
