-- Finds paths on the ground, and decides whether entities can reach each other. Positions are tables with x, y and z, such as entities.

-- The client's number for a target that needn't be reached exactly.
local ANYWHERE = 0
-- If two positions differ by more metres in height than this, there is a cliff between them. Then only a long path leads from one to the
-- other.
local CLIFF_HEIGHT = 2.2
-- Attacks with a range of more metres than this are long-range attacks.
local SHORT_RANGE = 5
-- Within a short range, an attack doesn't reach a target that is this many metres higher or lower.
local MAX_SHORT_RANGE_HEIGHT = 2.6
-- A path counts as short if it is at most this many times as long as the direct line, plus some metres.
local MAX_DETOUR_FACTOR, MAX_DETOUR = 1.5, 4

local paths = {}

local function toVector(position) return Engine.Vector3(position.x, position.y, position.z) end

-- Returns the end of the path to a target: the target itself, or the nearest position that can be reached.
function paths.findEnd(from, to)
    local _, last = Kestrun.KxLuaWrapper.CanReach(toVector(from), toVector(to), ANYWHERE)
    return { x = last.X, y = last.Y, z = last.Z }
end

-- All calculations use this object, so that they don't create new ones.
local path = Engine.NavPath()

-- Returns the position on the path to a target after some metres. If the path is shorter, this is its end.
function paths.findPointAlong(from, to, metres)
    Engine.NavMesh.CalculatePath(toVector(from), toVector(to), Engine.NavMesh.ALL_AREAS, path)
    local last = from
    for index = 1, #path.Corners - 1 do
        local corner = path.Corners[index]
        local x, z = corner.X - last.x, corner.Z - last.z
        local length = math.sqrt(x ^ 2 + z ^ 2)
        if length >= metres then
            return { x = last.x + x * metres / length, y = from.y, z = last.z + z * metres / length }
        end
        metres = metres - length
        last = { x = corner.X, y = from.y, z = corner.Z }
    end
    return last
end

-- Returns the end of the path to a target, and the length of the path in metres.
function paths.measure(from, to)
    Engine.NavMesh.CalculatePath(toVector(from), toVector(to), Engine.NavMesh.ALL_AREAS, path)
    local last, length = from, 0
    for index = 1, #path.Corners - 1 do
        local corner = path.Corners[index]
        length = length + math.sqrt((corner.X - last.x) ^ 2 + (corner.Z - last.z) ^ 2)
        last = { x = corner.X, y = corner.Y, z = corner.Z }
    end
    return last, length
end

-- Returns how far the straight line to a target can be walked.
function paths.findStraightEnd(from, to)
    local last = Engine.NavMesh.Slide(toVector(from), toVector(to), Engine.NavMesh.ALL_AREAS)
    return { x = last.X, y = last.Y, z = last.Z }
end

-- Returns whether a position is up a cliff, seen from another one.
function paths.isAbove(position, other) return position.y - other.y > CLIFF_HEIGHT end

function paths.hasCliffBetween(a, b) return paths.isAbove(a, b) or paths.isAbove(b, a) end

-- Returns whether there is a cliff between two positions, and attacks with this range can cross it.
local function canCrossCliff(from, to, range) return range > SHORT_RANGE and paths.hasCliffBetween(from, to) end

-- Returns whether a long-range attack from a position reaches a target. Downwards, the range is longer by the difference in height.
local function isInLongRange(position, to, range)
    return paths.isWithinReach(position, to, range + math.max(0, position.y - to.y))
end

-- Returns whether an attack from the current position reaches a target up or down a cliff. Returns false if there is no cliff.
function paths.canAttackAcrossCliff(from, to, range)
    return canCrossCliff(from, to, range) and isInLongRange(from, to, range)
end

-- Returns the position from which an attack reaches a target up or down a cliff: the current one if that is possible, or else the edge of
-- the cliff straight ahead. Returns nil if the attacker must take the long path, and if there is no cliff.
function paths.findAttackPointAtCliff(from, to, range)
    if not canCrossCliff(from, to, range) then return nil end
    if isInLongRange(from, to, range) then return from end
    local edge = paths.findStraightEnd(from, to)
    return isInLongRange(edge, to, range) and edge or nil
end

-- Returns whether a path of any length leads to within a distance of a target.
function paths.hasPath(from, to, distance) return paths.isWithinReach(paths.findEnd(from, to), to, distance) end

-- Returns whether the hero can walk to within a distance of a foe, without a long path around a cliff. A long path around water or trees is
-- fine, because the foe approaches, too.
function paths.isReachable(from, to, distance)
    return not paths.hasCliffBetween(from, to) and paths.hasPath(from, to, distance)
end

-- Returns whether a short path leads to within a distance of something that doesn't move. If the path is long, the player may not even know
-- that the thing is there.
function paths.hasShortPath(from, to, distance)
    local last, length = paths.measure(from, to)
    local x, z = to.x - from.x, to.z - from.z
    local maxLength = MAX_DETOUR_FACTOR * math.sqrt(x ^ 2 + z ^ 2) + MAX_DETOUR
    return paths.isWithinReach(last, to, distance) and length < maxLength
end

-- Returns whether two positions are within a distance of each other. If the distance is short, they must also be at about the same height.
function paths.isWithinReach(a, b, distance)
    local isNear = (a.x - b.x) ^ 2 + (a.z - b.z) ^ 2 <= distance ^ 2
    return isNear and (distance > SHORT_RANGE or math.abs(a.y - b.y) < MAX_SHORT_RANGE_HEIGHT)
end

return paths
