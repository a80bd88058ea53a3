-- Ways over the ground of the scene, for whoever walks.
local ANYWHERE = 0
-- Metres of height that part two who stand beside each other: a cliff lies between. Arrows fly over it, and so does all that
-- reaches farther than so many metres.
local CLIFF, ARM = 2.6, 5

local ways = {}

local function point(place) return Engine.Vector3(place.x, place.y, place.z) end

-- Where the way from one place to another ends: there, or as near as one can get.
function ways.find(from, to)
    local _, last = Kestrun.KxLuaWrapper.CanReach(point(from), point(to), ANYWHERE)
    return { x = last.X, y = last.Y, z = last.Z }
end

-- Whether two are near enough to each other for something that reaches so far.
function ways.areNear(a, b, distance)
    return (a.x - b.x) ^ 2 + (a.z - b.z) ^ 2 <= distance ^ 2 and (distance > ARM or math.abs(a.y - b.y) < CLIFF)
end

return ways
