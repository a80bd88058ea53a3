-- Notices when the player steers the hero against a wall. The hero stops then, instead of running without moving.
local entities = require("entities")
local paths = require("paths")

-- The hero's movement is measured after this many seconds. If it has moved fewer metres than this, something may be in
-- its way.
local MEASURE_TIME, MIN_MOVEMENT = 0.1, 0.1
-- Metres in the hero's direction that are checked, and how many of them must be free.
local CHECKED_DISTANCE, MIN_FREE_DISTANCE = 0.3, 0.08
-- The states of a hero who has stopped at a wall.
local IS_WAITING = { [entities.STANDING] = true, [entities.SHOWING] = true }

local walls = {}
local isBlocked = false
-- Where the hero was at the last measurement, and when that was.
local lastPosition, lastTime = { x = 0, z = 0 }, 0

local function isSlow(hero)
    local now = Engine.Time.ExactNow
    local elapsed = now - lastTime
    if elapsed < MEASURE_TIME then return false end
    -- The last measurement is too old if the hero has just begun to run.
    local isOld = elapsed > 2 * MEASURE_TIME + Engine.Time.Delta
    local distance = entities.getDistance(hero, lastPosition)
    lastPosition.x, lastPosition.z, lastTime = hero.x, hero.z, now
    return not isOld and distance < MIN_MOVEMENT
end

local function isWallAhead(hero, x, z)
    local goal = { x = hero.x + x * CHECKED_DISTANCE, y = hero.y, z = hero.z + z * CHECKED_DISTANCE }
    return entities.getDistance(hero, paths.findStraightEnd(hero, goal)) < MIN_FREE_DISTANCE
end

-- Returns whether a wall stops the hero. Must be called in each frame in which the player steers the hero in a
-- direction (x, z), and once with (0, 0) at the end.
function walls.update(hero, x, z)
    if x == 0 and z == 0 then
        isBlocked = false
        return false
    end
    local isWaiting = isBlocked and IS_WAITING[hero.state]
    if isWaiting or hero.state == entities.RUNNING and isSlow(hero) then
        isBlocked = isWallAhead(hero, x, z)
    elseif hero.state ~= entities.RUNNING then
        isBlocked = false
    end
    return isBlocked
end

return walls
