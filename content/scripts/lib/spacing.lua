-- Bodies keep apart: who stops somewhere leaves room for those who stand there, or soon will.
local entities = require("entities")
local tables = require("tables")
local paths = require("paths")

-- Metres from one's middle to another's, seconds for which one bears to stand in somebody, and how many places beside one another
-- are tried.
local WIDTH, PATIENCE, TRIES = tables.parameter("bodyWidth"), tables.parameter("bodyPatience"), 7
-- Metres to a guardian's middle within which one would stand between its feet.
local FEET = 2
-- Metres between the places around somebody that are tried, to how far away, and by how much he may miss one.
local STRIDE, FAR, SAME = 0.4, 2 * FEET, 0.2
local BODIES = {
    [entities.HERO] = true, [entities.PLAYER] = true, [entities.DEPUTY] = true, [entities.MONSTER] = true, [entities.NPC] = true,
}

local spacing = { WIDTH = WIDTH, PATIENCE = PATIENCE, BODIES = BODIES }

-- Where somebody stands, or will at the end of the way on which scripts lead him.
local function stop(entity) return entity.state ~= entities.STANDING and entity.way or entity end

-- Whether somebody stands between the feet of a guardian, where nobody sees him.
function spacing.isHidden(entity, other) return entities.isGuardian(other) and entities.getDistance(entity, other) < FEET end

-- Whether somebody could stop at a place. Who needs more room than others says how much.
function spacing.isFree(entity, place, width)
    width = width or WIDTH
    for _, other in pairs(entities.all) do
        if other ~= entity and BODIES[other.kind] and not other.isDead then
            local least = entities.isGuardian(other) and math.max(FEET, width) or width
            if entities.getDistance(stop(other), place) < least then return false end
        end
    end
    return true
end

-- Whether somebody has come to where another player stands. Of those who come there at once the one with the smallest id stays.
function spacing.isTaken(entity)
    for _, other in pairs(entities.all) do
        local isFirst = other.state ~= entities.RUNNING or other.id < entity.id
        if other.kind == entities.PLAYER and isFirst and not other.isDead and entities.getDistance(other, entity) < WIDTH then
            return true
        end
    end
    return false
end

-- How many players with greater ids stand in somebody. They make room first.
function spacing.countLaterPlayers(entity)
    local count = 0
    for _, other in pairs(entities.all) do
        if other.kind == entities.PLAYER and other.id > entity.id and entities.getDistance(other, entity) < WIDTH then count = count + 1 end
    end
    return count
end

-- Where somebody stops so many metres before another: on his way, or else as near to it as there is room. A function may ask more of
-- the place.
function spacing.findPointBefore(entity, other, distance, isFit)
    local angle, place = math.atan(entity.x - other.x, entity.z - other.z), { y = other.y }
    for try = 1, TRIES do
        local turned = angle + (try % 2 * 2 - 1) * (try // 2) * WIDTH / distance
        place.x, place.z = other.x + math.sin(turned) * distance, other.z + math.cos(turned) * distance
        if spacing.isFree(entity, place) and (not isFit or isFit(place)) then return place end
    end
    return entities.getPointBefore(entity, other, distance)
end

-- The nearest place where somebody has so much room, or nil.
function spacing.findFreePoint(entity, width)
    for away = STRIDE, FAR, STRIDE do
        for angle = 0, 2 * math.pi, math.pi / 4 do
            local place = { x = entity.x + math.sin(angle) * away, y = entity.y, z = entity.z + math.cos(angle) * away }
            if spacing.isFree(entity, place, width) and paths.isWithinReach(paths.findEnd(entity, place), place, SAME) then return place end
        end
    end
end

return spacing
