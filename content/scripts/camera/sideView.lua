-- Turns the camera a little to the side if the hero hides a foe who stands right behind the hero.
local entities = require("entities")
local tables = require("tables")
local target = require("play.target")

local MAX_DISTANCE = 3.2 -- metres from the hero. Foes who are farther away are never hidden.
local HIDDEN_ANGLE = 14 -- degrees between the directions to the hero and to the foe. With a smaller angle the foe is hidden.
local WANTED_ANGLE = 26 -- the same, after the camera has turned
local MAX_TURN = 40 -- degrees from the normal direction
local TURN_SPEED = 35 -- degrees per second
local RETURN_DELAY = 2 -- seconds without such a foe, after which the camera turns back

local sideView = {}
-- By how many degrees the camera should look from the side, and when the hero last had a foe who could be hidden.
local goal, foeSeenTime = 0, 0

-- Returns the foe whom the hero can hide. Foes who fly in circles aren't hidden for long, and guardians are taller than
-- the hero.
local function findFoe(hero)
    local foe = target.get()
    if not foe or not target.isFoe(foe) or entities.isGuardian(foe) then return nil end
    if entities.getDistance(hero, foe) > MAX_DISTANCE then return nil end
    local fliesInCircles = tables.row("monster", foe.row).circles ~= 0
    return not fliesInCircles and foe or nil
end

-- Returns by how many degrees the camera must look from the side to show both the hero and the foe. "foeAngle" is the
-- angle from the camera's normal direction to the foe. The camera stays on its side of the hero, unless it would have
-- to turn too far.
local function findGoal(foeAngle)
    -- When the camera has turned, the foe must be at this angle: to the left of the hero (negative) or to the right.
    local wantedAngle = foeAngle < goal and -WANTED_ANGLE or WANTED_ANGLE
    local turn, turnToOtherSide = foeAngle - wantedAngle, foeAngle + wantedAngle
    return math.abs(turn) <= MAX_TURN and turn or turnToOtherSide
end

-- Runs in each frame. Takes the camera's normal direction and by how many degrees it looks from the side. Returns the
-- new value of the latter.
function sideView.step(hero, yaw, sideYaw)
    local foe, now = findFoe(hero), Engine.Time.RealNow
    if foe then
        foeSeenTime = now
        local foeAngle = entities.getAngle(hero, foe, yaw)
        if math.abs(foeAngle - goal) < HIDDEN_ANGLE then goal = findGoal(foeAngle) end
    elseif now > foeSeenTime + RETURN_DELAY then
        goal = 0
    end
    local maxChange = TURN_SPEED * Engine.Time.RealDelta
    return sideYaw + math.max(-maxChange, math.min(goal - sideYaw, maxChange))
end

return sideView
