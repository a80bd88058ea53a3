-- Finds room for the camera between trees, rocks and the ground, and a view of the hero over the edge of a cliff.
--
-- If there is an obstacle at the camera's position, the camera moves nearer to the hero. If it would be too near, it
-- looks down a little more steeply, or else a little from the side. If that doesn't help either, it looks from above.
local ground = require("ground")
local obstacles = require("camera.obstacles")

local GROUND_CLEARANCE = 0.5 -- metres that the camera stays above the ground
local DISTANCE_STEP = 0.6 -- metres from one attempt to the next
local MIN_GOOD_DISTANCE = 4.5 -- from nearer, only the hero's face would be visible
local PITCH_STEP = 8 -- degrees from one attempt to the next
local SMALL_PITCH_CHANGE = 20 -- degrees that the camera looks down more steeply before it tries the sides
local SIDE_ANGLES = { 0, 15, -15, 30, -30 } -- degrees. On which side the camera begins depends on where it is already.
local MAX_PITCH = 62 -- degrees, with obstacles around the camera

-- A cliff behind the hero can hide the hero. Then the camera looks down over the edge.
local CLIFF_HEIGHT = 1.5 -- metres from the hero up to the ground below the camera
local CHEST_HEIGHT = 1 -- metres above the hero's feet. The hero must be visible from here on.
local EDGE_HEIGHT = 1 -- metres from the edge up to the top of the rocks that lie there
local MAX_CLIFF_PITCH = 76 -- degrees. Less would hide a hero at the foot of the cliff.

local placement = {}

-- Returns the smallest height that a camera at a position can have.
function placement.getMinHeight(x, y, z)
    local groundHeight = ground.getHeight(x, y, z) or y - GROUND_CLEARANCE
    return groundHeight + GROUND_CLEARANCE
end

-- Returns how many degrees the camera must look down so that no cliff between the camera and the hero hides the hero.
-- Returns 0 if there is no cliff.
local function findPitchOverCliff(view, distance, yaw, pitch)
    local length, steepest = distance * math.cos(pitch), 0
    local x, z = math.sin(yaw), math.cos(yaw)
    local groundBelow = ground.getHeight(view.x - x * length, view.y, view.z - z * length) or view.y
    if groundBelow < view.y + CLIFF_HEIGHT then return 0 end

    -- Check the ground at each metre from the hero to the camera.
    for away = 1, length do
        local height = ground.getHeight(view.x - x * away, view.y, view.z - z * away) or view.y
        steepest = math.max(steepest, math.atan(height + EDGE_HEIGHT - view.y - CHEST_HEIGHT, away))
    end
    return math.min(math.deg(steepest), MAX_CLIFF_PITCH)
end

-- Returns for which part of the distance there is room. Even without any room, this is the part for the minimum
-- distance.
local function findRoom(getPosition, minDistance, distance, yaw, pitch)
    for away = distance, minDistance, -DISTANCE_STEP do
        if not obstacles.contains(getPosition(away, yaw, pitch)) then return away / distance end
    end
    return minDistance / distance
end

-- Looks down more and more steeply from one side, until the camera has enough room. "maxChange" says by how many degrees
-- more steeply at most. The other arguments and the results are those of "findView". Returns nil if there isn't enough
-- room.
local function tryPitches(view, getPosition, minDistance, distance, yaw, pitch, sideAngle, maxChange)
    local enoughRoom = math.min(MIN_GOOD_DISTANCE, distance) / distance
    local sideYaw = yaw + math.rad(sideAngle)
    local cliffPitch = math.rad(findPitchOverCliff(view, distance, sideYaw, pitch))
    local firstPitch = math.max(pitch, cliffPitch)
    local lastPitch = math.min(firstPitch + math.rad(maxChange), math.rad(MAX_PITCH))
    for triedPitch = firstPitch, math.max(firstPitch, lastPitch), math.rad(PITCH_STEP) do
        local room = findRoom(getPosition, minDistance, distance, sideYaw, triedPitch)
        if room >= enoughRoom then
            -- If the first pitch is good, obstacles don't limit the camera. Only the cliff does.
            local minPitch = triedPitch > firstPitch and triedPitch or cliffPitch
            return math.deg(minPitch), room, sideAngle
        end
    end
    return nil
end

-- Finds the best view of the hero for a camera that should have this distance, yaw and pitch. Returns three values: how
-- many degrees the camera must look down at least, for which part of the distance there is room, and by how many
-- degrees the camera must turn to the side. "getPosition" says where the camera would be, see "play.camera".
function placement.findView(view, getPosition, minDistance, distance, yaw, pitch)
    for _, angle in ipairs(SIDE_ANGLES) do
        local sideAngle = view.obstacleYaw < 0 and -angle or angle
        local minPitch, room, side =
            tryPitches(view, getPosition, minDistance, distance, yaw, pitch, sideAngle, SMALL_PITCH_CHANGE)
        if minPitch then return minPitch, room, side end
    end

    local minPitch, room = tryPitches(view, getPosition, minDistance, distance, yaw, pitch, 0, MAX_PITCH)
    if minPitch then return minPitch, room, 0 end

    local cliffPitch = findPitchOverCliff(view, distance, yaw, pitch)
    return cliffPitch, findRoom(getPosition, minDistance, distance, yaw, math.max(pitch, math.rad(cliffPitch))), 0
end

return placement
