-- Bodies keep apart: who stops somewhere leaves room for those who stand there, or soon will.
local beings = require("beings")

-- Metres from one's middle to another's, and how many places beside one another are tried.
local WIDTH, TRIES = 1.1, 7
local BODIES = {
    [beings.HERO] = true, [beings.PLAYER] = true, [beings.DEPUTY] = true, [beings.MONSTER] = true, [beings.NPC] = true,
}

local room = { WIDTH = WIDTH }

-- Where somebody stands, or will at the end of the way on which scripts lead him.
local function stop(being) return being.state ~= beings.STANDS and being.way or being end

-- Whether somebody could stop at a place.
function room.isFree(being, place)
    for _, other in pairs(beings.all) do
        if other ~= being and BODIES[other.kind] and not other.isDead and beings.distance(stop(other), place) < WIDTH then return false end
    end
    return true
end

-- Where somebody stops so many metres before another: on his way, or else as near to it as there is room.
function room.before(being, other, distance)
    local angle, place = math.atan(being.x - other.x, being.z - other.z)
    for try = 1, TRIES do
        local turned = angle + (try % 2 * 2 - 1) * (try // 2) * WIDTH / distance
        place = { x = other.x + math.sin(turned) * distance, y = other.y, z = other.z + math.cos(turned) * distance }
        if room.isFree(being, place) then return place end
    end
    return beings.before(being, other, distance)
end

return room
