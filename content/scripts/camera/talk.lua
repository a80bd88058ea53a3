-- The camera's view of a talk between the hero and another entity: both faces, from near.
--
-- "view" is the camera's current view, see "play.camera". Its field "talking" is 1 during a talk, and 0 at other times.
local entities = require("entities")
local riding = require("play.riding")
local spacing = require("spacing")
local paths = require("paths")

local talk = {
    CLOSER = 0.35, -- part of the distance that the camera comes nearer
}
-- How far the feet of both are below the middle of the view, as a part of half its height. The text window is below them.
local FEET_OFFSET = 0.36
local SIDE_MARGIN = 0.95 -- metres beside both that are also visible in a narrow window

-- Degrees by which the camera can turn. It takes the smallest good turn.
local TURNS = { 0, 20, -20, 40, -40, 60, -60, 80, -80, 100, -100, 120, -120 }
-- Degrees between the line from the hero to the partner and the camera's direction. People stand turned a little to
-- their left, so both faces are visible then.
local MIN_ANGLE, MAX_ANGLE = 86, 108
local FREE_DISTANCES = { 2, 3.5, 5 } -- metres in front of both at which there should be no rock or tree
local FREE_SIDE = 1.1 -- metres to the left and right of these points, where there should be none either

local HIDING_DISTANCE = 7 -- metres in front of one of the two within which another entity can hide them
local HIDING_WIDTH = 0.8 -- metres beside the line from the camera to one of the two within which it does
local TURN_PAUSE = 2 -- seconds from one turn to the next

-- The points that a turn gets if no other entity hides the two, and if no rock or tree does.
local NOT_HIDDEN, FREE = 2, 1

-- When the camera turned last because another entity was in front of them.
local lastTurnTime = 0

-- Returns whether an entity is in front of another one, seen in a direction (x, z).
local function hides(other, seen, x, z)
    -- A horse hides more.
    local width = riding.isRiding(other) and riding.WIDTH - HIDING_WIDTH or HIDING_WIDTH
    local offsetX, offsetZ = seen.x - other.x, seen.z - other.z
    local depth = offsetX * x + offsetZ * z
    return depth > 0 and depth < HIDING_DISTANCE and math.abs(offsetX * z - offsetZ * x) < width
end

-- Returns whether another entity is in front of the hero or the partner, seen in a direction.
local function isHidden(hero, partner, yaw)
    local x, z = math.sin(math.rad(yaw)), math.cos(math.rad(yaw))
    for _, other in pairs(entities.all) do
        local canHide = other ~= hero and other ~= partner and spacing.BODIES[other.kind]
        if canHide and (hides(other, hero, x, z) or hides(other, partner, x, z)) then return true end
    end
    return false
end

-- Returns whether a camera that looks in a direction would see the point between the two without rocks and trees in
-- front of it. These also block paths, so a path must lead to several positions in front of that point.
local function isFree(middle, yaw)
    local x, z = math.sin(math.rad(yaw)), math.cos(math.rad(yaw))
    for _, back in ipairs(FREE_DISTANCES) do
        for side = -FREE_SIDE, FREE_SIDE, FREE_SIDE do
            local position = { x = middle.x - x * back + z * side, y = middle.y, z = middle.z - z * back - x * side }
            if not paths.hasPath(middle, position, FREE_SIDE / 2) then return false end
        end
    end
    return true
end

-- Returns by how many degrees the camera must turn from its current direction to show both. It is worse if entities
-- hide them than if trees do, because trees fade.
function talk.findTurn(yaw, hero, partner)
    local middle = entities.getPointBefore(hero, partner, entities.getDistance(hero, partner) / 2)
    local bestTurn, bestScore = nil, -1
    for _, turn in ipairs(TURNS) do
        local angle = entities.getAngle(hero, partner, yaw + turn) % 180
        if angle > MIN_ANGLE and angle < MAX_ANGLE then
            local score = isHidden(hero, partner, yaw + turn) and 0 or NOT_HIDDEN
            if isFree(middle, yaw + turn) then score = score + FREE end
            if score > bestScore then bestTurn, bestScore = turn, score end
            if bestScore == NOT_HIDDEN + FREE then break end
        end
    end
    return bestTurn
end

-- Runs in each frame of a talk. Takes the current turn and returns the new one. It changes if another entity has come
-- to stand in front.
function talk.updateTurn(yaw, hero, partner, turn)
    local now = Engine.Time.RealNow
    if now < lastTurnTime + TURN_PAUSE or not isHidden(hero, partner, yaw + turn) then return turn end
    lastTurnTime = now
    return talk.findTurn(yaw, hero, partner)
end

-- Returns the height above the feet of both at which the camera looks, for a distance from them.
function talk.getAimHeight(distance)
    return FEET_OFFSET * math.tan(math.rad(Engine.Camera.Main.FieldOfView / 2)) * distance
end

-- Returns the distance from which both are visible.
function talk.getDistance(view, partner, yaw)
    if view.talking < 0.01 then return 0 end
    local eye, x, z = Engine.Camera.Main, partner.x - view.x, partner.z - view.z
    local across = x * math.cos(yaw) - z * math.sin(yaw)
    local along = x * math.sin(yaw) + z * math.cos(yaw)
    local halfWidth = math.tan(math.rad(eye.FieldOfView / 2)) * eye.Aspect
    return (math.abs(across) / 2 + SIDE_MARGIN) / halfWidth + math.abs(along) / 2
end

return talk
