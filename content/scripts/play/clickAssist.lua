-- Who clicks again and again where his foe just was means the foe, who has moved on meanwhile. A click clearly elsewhere doesn't.
local entities = require("entities")
local clicks = require("clicks")
local design = require("design")
local pointer = require("pointer")
local target = require("play.target")

-- Seconds from one click to the next, and units of the design between them.
local SOON, SAME = 1, 40
-- Of whom he fights: metres to the middle, how far from there a click may go by, and how far from there it may meet the ground.
local MIDDLE, WIDE, NEAR = 0.7, 1.4, 1.8

local clickAssist = {}
-- Whom the player has clicked last, when, and where on the screen.
local foe, time, place = nil, 0, nil

local function isSamePlace()
    local there = pointer.getPosition()
    local x, y = there.X - place.X, there.Y - place.Y
    return math.sqrt(x ^ 2 + y ^ 2) < SAME * Engine.Screen.Width / design.getWidth()
end

-- A click has met somebody.
function clickAssist.remember(entity) foe, time, place = entity, Engine.Time.RealNow, pointer.getPosition() end

-- The foe whom a click means all the same that met something else, or the ground at a place; nil when it means that.
function clickAssist.findFoe(x, y, z)
    if foe and (entities.all[foe.id] ~= foe or foe.isDead or not target.isFoe(foe)) then foe = nil end
    if foe and Engine.Time.RealNow < time + SOON and isSamePlace() then return foe end
    local fought = target.get()
    if not x or not fought or not target.isFoe(fought) or not target.isOpponent(fought) then return nil end
    entities.updatePosition(fought)
    if entities.getDistance(fought, { x = x, z = z }) > NEAR then return nil end
    return clicks.passesNear(x, y, z, fought.x, fought.y + MIDDLE, fought.z, WIDE) and fought or nil
end

return clickAssist
