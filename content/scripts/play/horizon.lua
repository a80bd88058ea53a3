-- Finds where the hero walks after a click on the sky or the distant town: as far as possible in that direction.
local entities = require("entities")
local paths = require("paths")

-- Metres to the farthest position that is tried, and from one position to the next.
local MAX_DISTANCE, STEP = 40, 4
-- How much longer than a straight line the path may be.
local MAX_DETOUR = 1.3

local horizon = {}

-- Returns the farthest position that the hero can reach without a long detour, or nil. The arguments are the clicked
-- position as the camera sees it.
function horizon.findPosition(x, z)
    local hero, eye = entities.getHero(), Engine.Camera.Main.Transform.Position
    local length = math.sqrt((x - eye.X) ^ 2 + (z - eye.Z) ^ 2)
    for distance = MAX_DISTANCE, STEP, -STEP do
        local position = {
            x = hero.x + (x - eye.X) / length * distance, y = hero.y, z = hero.z + (z - eye.Z) / length * distance,
        }
        local pathEnd, pathLength = paths.measure(hero, position)
        local isReached = entities.getDistance(pathEnd, position) < STEP / 2
        if isReached and pathLength < distance * MAX_DETOUR then return pathEnd end
    end
    return nil
end

return horizon
