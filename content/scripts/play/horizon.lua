-- Who clicks the clouds or the far town sends the hero as far in that direction as he can go.
local entities = require("entities")
local paths = require("paths")

-- Metres ahead at most, and from one place that is tried to the next; and how much longer than straight ahead the way there may be.
local FAR, STEP, ROUND = 40, 4, 1.3

local horizon = {}

-- The farthest place that he reaches without a long way round, towards where the camera sees a place; nil for none.
function horizon.findPosition(x, z)
    local own, eye = entities.getHero(), Engine.Camera.Main.Transform.Position
    local wide = math.sqrt((x - eye.X) ^ 2 + (z - eye.Z) ^ 2)
    for away = FAR, STEP, -STEP do
        local place = { x = own.x + (x - eye.X) / wide * away, y = own.y, z = own.z + (z - eye.Z) / wide * away }
        local last, long = paths.measure(own, place)
        if entities.getDistance(last, place) < STEP / 2 and long < away * ROUND then return last end
    end
end

return horizon
