-- Bodies keep apart: who stops somewhere leaves room for those who stand there, or soon will.
local beings = require("beings")
local tables = require("tables")
local ways = require("ways")

-- Metres from one's middle to another's, seconds for which one bears to stand in somebody, and how many places beside one another
-- are tried.
local WIDTH, PATIENCE, TRIES = tables.parameter("bodyWidth"), tables.parameter("bodyPatience"), 7
-- Metres to a guardian's middle within which one would stand between its feet.
local FEET = 2
-- Metres between the places around somebody that are tried, to how far away, and by how much he may miss one.
local STRIDE, FAR, SAME = 0.4, 2 * FEET, 0.2
local BODIES = {
    [beings.HERO] = true, [beings.PLAYER] = true, [beings.DEPUTY] = true, [beings.MONSTER] = true, [beings.NPC] = true,
}

local room = { WIDTH = WIDTH, PATIENCE = PATIENCE, BODIES = BODIES }

-- Where somebody stands, or will at the end of the way on which scripts lead him.
local function stop(being) return being.state ~= beings.STANDS and being.way or being end

-- Whether somebody stands between the feet of a guardian, where nobody sees him.
function room.isHidden(being, other) return beings.isGuardian(other) and beings.distance(being, other) < FEET end

-- Whether somebody could stop at a place. Who needs more room than others says how much.
function room.isFree(being, place, width)
    width = width or WIDTH
    for _, other in pairs(beings.all) do
        if other ~= being and BODIES[other.kind] and not other.isDead then
            local least = beings.isGuardian(other) and math.max(FEET, width) or width
            if beings.distance(stop(other), place) < least then return false end
        end
    end
    return true
end

-- Whether somebody has come to where another player stands. Of those who come there at once the one with the smallest id stays.
function room.isTaken(being)
    for _, other in pairs(beings.all) do
        local isFirst = other.state ~= beings.RUNS or other.id < being.id
        if other.kind == beings.PLAYER and isFirst and not other.isDead and beings.distance(other, being) < WIDTH then return true end
    end
    return false
end

-- How many players with greater ids stand in somebody. They make room first.
function room.countLater(being)
    local count = 0
    for _, other in pairs(beings.all) do
        if other.kind == beings.PLAYER and other.id > being.id and beings.distance(other, being) < WIDTH then count = count + 1 end
    end
    return count
end

-- Where somebody stops so many metres before another: on his way, or else as near to it as there is room. A function may ask more of
-- the place.
function room.before(being, other, distance, isFit)
    local angle, place = math.atan(being.x - other.x, being.z - other.z), { y = other.y }
    for try = 1, TRIES do
        local turned = angle + (try % 2 * 2 - 1) * (try // 2) * WIDTH / distance
        place.x, place.z = other.x + math.sin(turned) * distance, other.z + math.cos(turned) * distance
        if room.isFree(being, place) and (not isFit or isFit(place)) then return place end
    end
    return beings.before(being, other, distance)
end

-- The nearest place where somebody has so much room, or nil.
function room.near(being, width)
    for away = STRIDE, FAR, STRIDE do
        for angle = 0, 2 * math.pi, math.pi / 4 do
            local place = { x = being.x + math.sin(angle) * away, y = being.y, z = being.z + math.cos(angle) * away }
            if room.isFree(being, place, width) and ways.areNear(ways.find(being, place), place, SAME) then return place end
        end
    end
end

return room
