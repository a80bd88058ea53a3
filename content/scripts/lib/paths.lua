-- Ways over the ground of the scene, for whoever walks.
local ANYWHERE = 0
-- Metres of height that part two who stand beside each other: a cliff lies between. Arrows fly over it, and so does all that
-- reaches farther than so many metres.
local CLIFF, ARM = 2.6, 5
-- Who stands higher or lower by more metres than this is up or down a cliff, to where only a long way leads.
local LEDGE = 2.2
-- A short way is at most so many times as long as straight ahead, and so many metres more.
local ROUND, ASIDE = 1.5, 4

local paths = {}

local function point(place) return Engine.Vector3(place.x, place.y, place.z) end

-- Where the way from one place to another ends: there, or as near as one can get.
function paths.findEnd(from, to)
    local _, last = Kestrun.KxLuaWrapper.CanReach(point(from), point(to), ANYWHERE)
    return { x = last.X, y = last.Y, z = last.Z }
end

local path = Engine.NavPath()

-- The place so many metres on along the way from one place to another; its end where that is nearer.
function paths.findPointAlong(from, to, metres)
    Engine.NavMesh.CalculatePath(point(from), point(to), Engine.NavMesh.ALL_AREAS, path)
    local last = from
    for at = 1, #path.Corners - 1 do
        local corner = path.Corners[at]
        local x, z = corner.X - last.x, corner.Z - last.z
        local way = math.sqrt(x ^ 2 + z ^ 2)
        if way >= metres then return { x = last.x + x * metres / way, y = from.y, z = last.z + z * metres / way } end
        metres, last = metres - way, { x = corner.X, y = from.y, z = corner.Z }
    end
    return last
end

-- Where the way from one place to another ends, and how many metres it is long.
function paths.measure(from, to)
    Engine.NavMesh.CalculatePath(point(from), point(to), Engine.NavMesh.ALL_AREAS, path)
    local last, long = from, 0
    for at = 1, #path.Corners - 1 do
        local corner = path.Corners[at]
        long = long + math.sqrt((corner.X - last.x) ^ 2 + (corner.Z - last.z) ^ 2)
        last = { x = corner.X, y = corner.Y, z = corner.Z }
    end
    return last, long
end

-- As far towards a place as one gets without going round anything.
function paths.findStraightEnd(from, to)
    local last = Engine.NavMesh.Slide(point(from), point(to), Engine.NavMesh.ALL_AREAS)
    return { x = last.X, y = last.Y, z = last.Z }
end

-- Whether one stands up a cliff from another.
function paths.isAbove(one, other) return one.y - other.y > LEDGE end

-- Whether a cliff may lie between two.
function paths.hasCliffBetween(one, other) return paths.isAbove(one, other) or paths.isAbove(other, one) end

-- Where one who reaches so far strikes another up or down a cliff: where he is, or else straight ahead before it. What flies down flies
-- as many metres farther as it falls. Nil where he has to go round, and where there is no cliff.
function paths.findAttackPointAtCliff(from, to, reach)
    if reach <= ARM or not paths.hasCliffBetween(from, to) then return nil end
    local function isOver(place) return paths.isWithinReach(place, to, reach + math.max(0, place.y - to.y)) end
    if isOver(from) then return from end
    local edge = paths.findStraightEnd(from, to)
    return isOver(edge) and edge or nil
end

-- Whether a way leads so near to a foe, and not a long one up or down a cliff. One round water or trees may be long: he comes to meet
-- the hero.
function paths.isReachable(from, to, near)
    return not paths.hasCliffBetween(from, to) and paths.isWithinReach(paths.findEnd(from, to), to, near)
end

-- Whether a way leads so near to what stays where it is, and not a long one round anything: the player may not even know that it is
-- there.
function paths.hasShortPath(from, to, near)
    local last, long = paths.measure(from, to)
    local x, z = to.x - from.x, to.z - from.z
    return paths.isWithinReach(last, to, near) and long < ROUND * math.sqrt(x ^ 2 + z ^ 2) + ASIDE
end

-- Whether two are near enough to each other for something that reaches so far.
function paths.isWithinReach(a, b, distance)
    return (a.x - b.x) ^ 2 + (a.z - b.z) ^ 2 <= distance ^ 2 and (distance > ARM or math.abs(a.y - b.y) < CLIFF)
end

return paths
