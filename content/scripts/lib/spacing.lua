-- Keeps entities from standing in each other: finds free positions, and tells who has to move.
local entities = require("entities")
local paths = require("paths")
local tables = require("tables")

-- The distance in metres between the middles of two entities that stand side by side.
local WIDTH = tables.parameter("bodyWidth")
-- The seconds after which an entity moves away if it stands in another one.
local PATIENCE = tables.parameter("bodyPatience")
-- How many positions side by side are tried before an entity stops in another one.
local MAX_TRIES = 7
-- An entity that is nearer than this to the middle of a guardian stands between its feet. The unit is a metre.
local GUARDIAN_RADIUS = 2
-- The search for a free position goes outwards in steps, up to a distance. Both are in metres.
local SEARCH_STEP, SEARCH_DISTANCE = 0.4, 2 * GUARDIAN_RADIUS
-- A path reaches a position if it ends at most this many metres away.
local PATH_TOLERANCE = 0.2
-- The kinds of entities that need space.
local BODIES = {
    [entities.HERO] = true, [entities.PLAYER] = true, [entities.DEPUTY] = true, [entities.MONSTER] = true, [entities.NPC] = true,
}

local spacing = { WIDTH = WIDTH, PATIENCE = PATIENCE, BODIES = BODIES }

-- Returns where an entity stands, or where it will stop if the module "ai" moves it.
local function getStopPosition(entity)
    return entity.state ~= entities.STANDING and entity.destination or entity
end

-- Returns whether an entity stands between the feet of a guardian, where the player can't see it.
function spacing.isHidden(entity, guardian)
    return entities.isGuardian(guardian) and entities.getDistance(entity, guardian) < GUARDIAN_RADIUS
end

-- Returns whether an entity can stop at a position without standing in another one. The width in metres is optional.
function spacing.isFree(entity, position, width)
    width = width or WIDTH
    for _, other in pairs(entities.all) do
        if other ~= entity and BODIES[other.kind] and not other.isDead then
            local minDistance = entities.isGuardian(other) and math.max(GUARDIAN_RADIUS, width) or width
            if entities.getDistance(getStopPosition(other), position) < minDistance then return false end
        end
    end
    return true
end

-- Returns whether an entity has to move because it stands in another player. If both are still running, the one with the smaller ID stays.
function spacing.mustMakeRoom(entity)
    for _, other in pairs(entities.all) do
        local staysThere = other.state ~= entities.RUNNING or other.id < entity.id
        if other.kind == entities.PLAYER and staysThere and not other.isDead and
            entities.getDistance(other, entity) < WIDTH then return true end
    end
    return false
end

-- Returns how many players with greater IDs stand in an entity. They move away first.
function spacing.countLaterPlayers(entity)
    local count = 0
    for _, other in pairs(entities.all) do
        local isLater = other.kind == entities.PLAYER and other.id > entity.id
        if isLater and entities.getDistance(other, entity) < WIDTH then count = count + 1 end
    end
    return count
end

-- Returns a free position at a distance in metres from another entity. It is on the direct line, or as near to that as possible.
-- "isSuitable" is optional, and can exclude positions. If nothing is free, the position on the direct line is returned.
function spacing.findPointBefore(entity, other, distance, isSuitable)
    local directAngle, position = math.atan(entity.x - other.x, entity.z - other.z), { y = other.y }
    for try = 1, MAX_TRIES do
        -- The first try is on the direct line. Then the sides alternate, and each pair of tries is one width farther away from it.
        local side, steps = try % 2 * 2 - 1, try // 2
        local angle = directAngle + side * steps * WIDTH / distance
        position.x, position.z = other.x + math.sin(angle) * distance, other.z + math.cos(angle) * distance
        if spacing.isFree(entity, position) and (not isSuitable or isSuitable(position)) then return position end
    end
    return entities.getPointBefore(entity, other, distance)
end

-- Returns the nearest free position that an entity can walk to, or nil. The width in metres is optional.
function spacing.findFreePoint(entity, width)
    for distance = SEARCH_STEP, SEARCH_DISTANCE, SEARCH_STEP do
        for angle = 0, 2 * math.pi, math.pi / 4 do
            local position = { x = entity.x + math.sin(angle) * distance, y = entity.y, z = entity.z + math.cos(angle) * distance }
            local isFree = spacing.isFree(entity, position, width)
            if isFree and paths.hasPath(entity, position, PATH_TOLERANCE) then return position end
        end
    end
end

return spacing
