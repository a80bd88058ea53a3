-- Lets the hero follow the pointer while the player keeps the mouse button down after a click on the ground.
local entities = require("entities")
local clicks = require("clicks")
local task = require("play.task")
local actions = require("play.actions")

local input = Engine.Input
local LEFT_BUTTON = 0
-- Seconds after which this isn't a normal click any more, and seconds from one new path to the next.
local CLICK_TIME, PATH_PAUSE = 0.25, 0.15
-- Metres from the hero. The hero doesn't walk to positions that are nearer.
local MIN_DISTANCE = 0.7

local pointerWalk = {}
-- When the hero gets the next path. Nil if it doesn't follow the pointer.
local nextPathTime

-- Must be called after a click has sent the hero to a position on the ground.
function pointerWalk.start() nextPathTime = Engine.Time.RealNow + CLICK_TIME end

function pointerWalk.stop() nextPathTime = nil end

-- Runs in each frame in which no window covers the game.
function pointerWalk.step()
    local hero = entities.getHero()
    -- A defeated hero or a passenger can't walk. The player has already learned that from the click.
    if not input.GetMouseButton(LEFT_BUTTON) or hero.isDead or entities.isPassenger(hero) then nextPathTime = nil end
    if not nextPathTime or Engine.Time.RealNow < nextPathTime or actions.isWaiting() then return end
    nextPathTime = Engine.Time.RealNow + PATH_PAUSE
    local pointed = clicks.findTarget()
    local position = clicks.findWalkTarget(pointed)
    if pointed.isSky or entities.getDistance(hero, position) <= MIN_DISTANCE then return end
    task.walkTo(position.x, position.y, position.z)
end

return pointerWalk
