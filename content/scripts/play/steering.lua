-- Who keeps the button down after a click on the ground leads the hero on to wherever he points.
local entities = require("entities")
local clicks = require("clicks")
local task = require("play.task")
local actions = require("play.actions")

local input = Engine.Input
local LEFT = 0
-- Seconds after which it was more than a click, and from one new way to the next.
local HELD, EVERY = 0.25, 0.15
-- Metres from him within which he needn't go anywhere.
local HERE = 0.7

local steering = {}
-- When he looks again where the player points; nil while the button leads nobody.
local due

-- The hero has just been sent to the ground by a click.
function steering.start() due = Engine.Time.RealNow + HELD end

function steering.stop() due = nil end

-- Each frame in which no window lies over the game.
function steering.step()
    local own = entities.getHero()
    -- Who lies there or rides behind somebody has heard already that he can't.
    if not input.GetMouseButton(LEFT) or own.isDead or entities.isPassenger(own) then due = nil end
    if not due or Engine.Time.RealNow < due or actions.isWaiting() then return end
    due = Engine.Time.RealNow + EVERY
    local place = clicks.findTarget()
    if not place.isSky and entities.getDistance(own, place) > HERE then task.walkTo(place.x, place.y, place.z) end
end

return steering
