-- The hero hides no foe who stands right behind him: the camera looks a little from the side until one sees both.
local entities = require("entities")
local tables = require("tables")
local target = require("play.target")

local NEAR = 3.2 -- metres within which the hero can hide somebody
local HIDDEN = 14 -- degrees between him and the view of the hero within which he does
local BETWEEN = 26 -- degrees that then come between them
local MOST = 40 -- degrees that it looks from the side at most
local PACE = 35 -- degrees a second
local AFTER = 2 -- seconds without anybody there until it goes back

local sideView = {}
-- How many degrees from the side it is to look, and when somebody was there.
local goal, met = 0, 0

-- Who flies in circles comes out by himself, and who guards a place is seen above the hero.
local function findFoe(hero)
    local foe = target.get()
    if not foe or not target.isFoe(foe) or entities.isGuardian(foe) or entities.getDistance(hero, foe) > NEAR then return nil end
    return tables.row("monster", foe.row).circles == 0 and foe or nil
end

-- Where it sees both, on the side on which it is already, unless that leads far round.
local function findGoal(off)
    local side = off < goal and -BETWEEN or BETWEEN
    return math.abs(off - side) <= MOST and off - side or off + side
end

-- Each frame: from how many degrees beside a direction it looks, after so many in the last one.
function sideView.step(hero, yaw, aside)
    local foe, now = findFoe(hero), Engine.Time.RealNow
    if foe then
        met = now
        local off = entities.getAngle(hero, foe, yaw)
        if math.abs(off - goal) < HIDDEN then goal = findGoal(off) end
    elseif now > met + AFTER then
        goal = 0
    end
    local most = PACE * Engine.Time.RealDelta
    return aside + math.max(-most, math.min(goal - aside, most))
end

return sideView
