-- Where the Old Cairn's next blow lands, as red light on the ground tells it ahead. The squire goes by it, too.
local entities = require("entities")

-- By the skills: a round place is so many metres "ahead", with a "radius"; a lane leads straight ahead.
local PLACES = { [303] = { ahead = 3.3, radius = 2.5 }, [304] = { wide = 1.5, long = 11.5 }, [305] = { ahead = 0, radius = 5.2 } }
-- Seconds until it has landed.
local LANDS = 2.2

local attacks = {}
-- From where it comes and in which direction, its place, and when it has landed.
local from, ahead, place, over = nil, nil, nil, 0

function attacks.start(entity, skill, foe)
    local distance = math.max(entities.getDistance(entity, foe), 0.01)
    from, ahead = { x = entity.x, z = entity.z }, { x = (foe.x - entity.x) / distance, z = (foe.z - entity.z) / distance }
    place, over = PLACES[skill.id], Engine.Time.ExactNow + LANDS
end

-- Whether it will meet who stands somewhere, or not so many metres beside its place.
function attacks.willHit(where, beside)
    if Engine.Time.ExactNow >= over then return false end
    local x, z = where.x - from.x, where.z - from.z
    local far, aside = x * ahead.x + z * ahead.z, x * ahead.z - z * ahead.x
    if place.radius then return math.sqrt((far - place.ahead) ^ 2 + aside ^ 2) < place.radius + beside end
    return math.abs(aside) < place.wide + beside and far > -beside and far < place.long + beside
end

return attacks
