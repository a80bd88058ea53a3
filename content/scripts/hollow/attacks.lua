-- The area that the Old Cairn's current attack will hit. Red light on the ground shows it to the player, and the squire
-- uses this module to avoid it.
local entities = require("entities")

-- The area that each skill hits, by the skill's ID and in metres. A circle has a "radius", and its middle is some metres
-- "ahead" of the Cairn. A lane has a "length" and "halfWidth", and begins at the Cairn.
local AREAS = {
    [303] = { ahead = 3.3, radius = 2.5 },
    [304] = { halfWidth = 1.5, length = 11.5 },
    [305] = { ahead = 0, radius = 5.2 },
}
-- Seconds from the beginning of an attack until it has hit.
local DURATION = 2.2

local attacks = {}
-- The current attack: where the Cairn stands, its direction, the area, and the end.
local origin, direction, area, endTime = nil, nil, nil, 0

-- Must be called when the Cairn begins to attack a foe.
function attacks.start(cairn, skill, foe)
    local distance = math.max(entities.getDistance(cairn, foe), 0.01)
    origin = { x = cairn.x, z = cairn.z }
    direction = { x = (foe.x - cairn.x) / distance, z = (foe.z - cairn.z) / distance }
    area, endTime = AREAS[skill.id], Engine.Time.ExactNow + DURATION
end

-- Returns whether the current attack will hit a position, or come nearer to it than the margin in metres.
function attacks.willHit(position, margin)
    if Engine.Time.ExactNow >= endTime then return false end
    local x, z = position.x - origin.x, position.z - origin.z
    -- Metres from the Cairn to the position: in the direction of the attack, and to the side of it.
    local ahead = x * direction.x + z * direction.z
    local aside = x * direction.z - z * direction.x
    if area.radius then return math.sqrt((ahead - area.ahead) ^ 2 + aside ^ 2) < area.radius + margin end
    return math.abs(aside) < area.halfWidth + margin and ahead > -margin and ahead < area.length + margin
end

return attacks
