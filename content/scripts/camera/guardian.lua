-- The camera's view of a guardian, the huge monster that guards a place. The guardian must fit into the view below the
-- bar with its health, and so must the red warnings on the ground around the hero.
--
-- "view" is the camera's current view, see "play.camera". Its field "fighting" is 1 during such a fight, and 0 at other
-- times.
local guardian = {
    EXTRA_DISTANCE = 0.3, -- part of the distance that the camera is farther away during the fight
    EXTRA_DISTANCE_DEFEATED = 0.2, -- the same in addition while the hero lies on the ground
    EXTRA_PITCH = 9, -- degrees that the camera looks down more steeply
}
local BAR_HEIGHT = 0.11 -- part of the view's height that the health bar covers
local GUARDIAN_HEIGHT = 5.8 -- metres from the guardian's feet to the top of its head
local BOTTOM_MARGIN = 0.1 -- part of the view's height that stays free below the hero's feet
-- If the head and the feet don't fit between these margins, the camera moves back.
local MAX_MOVE_BACK = 0.6 -- part of the distance
local MOVE_BACK_STEP = 0.05 -- the same, from one attempt to the next

-- Returns three values for a camera at a position:
--   "maxPitch"  the largest pitch with which the guardian's head is still visible
--   "minPitch"  the smallest pitch with which the hero's feet are still visible. If it is larger than "maxPitch", the head
--               and the feet don't fit into the view together
--   "weight"    how much the guardian matters, from 0 to 1. It is 0 if the guardian is outside the view, or much nearer to
--               the camera than the hero
local function findPitches(view, guard, x, y, z, yaw)
    local eye = Engine.Camera.Main
    local east, north = math.sin(yaw), math.cos(yaw)
    local halfHeight = math.tan(math.rad(eye.FieldOfView / 2))
    local guardX, guardZ = guard.x - x, guard.z - z
    local heroDepth = (view.x - x) * east + (view.z - z) * north
    local guardDepth = guardX * east + guardZ * north
    if guardDepth <= heroDepth / 2 then return 0, 0, 0 end

    local maxPitch = math.atan(y - guard.y - GUARDIAN_HEIGHT, guardDepth) + math.atan((1 - 2 * BAR_HEIGHT) * halfHeight)
    local minPitch = math.atan(y - view.y, heroDepth) - math.atan((1 - 2 * BOTTOM_MARGIN) * halfHeight)
    -- 1 at the left and right edges of the view.
    local sideOffset = math.abs(guardX * north - guardZ * east) / guardDepth / halfHeight / eye.Aspect
    -- From 1 if the guardian is as far from the camera as the hero, down to 0 if it is only half as far.
    local depthWeight = 2 * guardDepth / heroDepth - 1
    -- From 1 if the guardian is at the edge of the view, down to 0 if it is a third farther to the side.
    local sideWeight = 4 - 3 * sideOffset
    return maxPitch, minPitch, math.max(0, math.min(1, depthWeight, sideWeight))
end

-- Returns by which part of the distance the camera must move back until the guardian and the hero fit into the view.
-- The two functions are those of "play.camera" with the same names.
function guardian.findMoveBack(view, guard, getUnblockedView, getPosition)
    local previous, found = view.moveBack, 0
    for moveBack = 0, MAX_MOVE_BACK, MOVE_BACK_STEP do
        found = moveBack
        -- "getUnblockedView" reads this field. It gets its old value back below.
        view.moveBack = moveBack
        local distance, yaw, pitch = getUnblockedView()
        local x, y, z = getPosition(distance * view.roomScale, yaw, pitch)
        local maxPitch, minPitch, weight = findPitches(view, guard, x, y, z, yaw)
        if weight == 0 or minPitch <= maxPitch then break end
    end
    view.moveBack = previous
    return found
end

-- Returns the pitch for a camera at a position. It is smaller than the given one if the guardian's head wouldn't be
-- visible otherwise.
function guardian.limitPitch(view, guard, x, y, z, yaw, pitch)
    if view.fighting < 0.01 then return pitch end
    local maxPitch, minPitch, weight = findPitches(view, guard, x, y, z, yaw)
    -- The hero's feet come first if both don't fit into the view.
    local excess = math.max(0, pitch - math.max(maxPitch, minPitch))
    return pitch - excess * view.fighting * weight
end

return guardian
