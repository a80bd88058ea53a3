-- Who is led on by keys where a wall holds him stands before it, instead of running on the spot.
local entities = require("entities")
local paths = require("paths")

-- Seconds in which he comes fewer metres on, when something holds him; and how far ahead the way must be free for him to go on, by
-- how much of that.
local LOOK, SLOW = 0.1, 0.1
local AHEAD, FREE = 0.3, 0.08
-- What he does before a wall.
local WAITS = { [entities.STANDING] = true, [entities.SHOWING] = true }

local walls = {}
local isHeld = false
-- Where he was, and when.
local place, since = { x = 0, z = 0 }, 0

local function isSlow(own)
    local now = Engine.Time.ExactNow
    if now - since < LOOK then return false end
    -- He has just set out.
    local isNew = now - since > 2 * LOOK + Engine.Time.Delta
    local moved = entities.getDistance(own, place)
    place.x, place.z, since = own.x, own.z, now
    return not isNew and moved < SLOW
end

-- Each frame in which he is led in a direction on the ground, and once when he no longer is: (0, 0).
function walls.update(own, x, z)
    if x == 0 and z == 0 then
        isHeld = false
    elseif isHeld and WAITS[own.state] or own.state == entities.RUNNING and isSlow(own) then
        local last = paths.findStraightEnd(own, { x = own.x + x * AHEAD, y = own.y, z = own.z + z * AHEAD })
        isHeld = entities.getDistance(own, last) < FREE
    elseif own.state ~= entities.RUNNING then
        isHeld = false
    end
    return isHeld
end

return walls
