-- Finds where a monster appears that replaces a defeated one: some way from its home, and where the player doesn't see it.
local entities = require("entities")
local paths = require("paths")
local tables = require("tables")

-- In metres.
local DISTANCE_FROM_HOME = tables.parameter("beastReturns")
-- How many directions from the home are compared.
local DIRECTIONS = 12

local returnPoint = {}

-- Returns how well a position is hidden from the player. A position before the camera must be twice as far from the hero as one behind it.
local function getHiddenness(position)
    local hero, forward = entities.getHero(), Engine.Camera.Main.Transform.Forward
    if not hero then return 0 end
    local isAhead = (position.x - hero.x) * forward.X + (position.z - hero.z) * forward.Z > 0
    return entities.getDistance(hero, position) * (isAhead and 0.5 or 1)
end

function returnPoint.find(home)
    local best, bestHiddenness = nil, -1
    for direction = 1, DIRECTIONS do
        local angle = direction * 2 * math.pi / DIRECTIONS
        local target = {
            x = home.x + math.sin(angle) * DISTANCE_FROM_HOME, y = home.y, z = home.z + math.cos(angle) * DISTANCE_FROM_HOME,
        }
        -- The end of the path is nearer to the home if there isn't enough ground.
        local position = paths.findEnd(home, target)
        local hiddenness = getHiddenness(position)
        if hiddenness > bestHiddenness then best, bestHiddenness = position, hiddenness end
    end
    return best
end

return returnPoint
