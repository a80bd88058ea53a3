-- The hero's actions after the player has pressed something. An action starts immediately, or as soon as the hero's
-- current state ends, or it is refused with a sound. It never starts much later.
--
-- Only the latest action waits. It ends a running series of attacks, and is tried again in each frame until the hero's
-- state shows that it has started:
--
--     actions.start({
--         try = function(hero) … end,
--         hasStarted = function(hero) return hero.state == entities.ROLLING end,
--     })
--
-- An action has these fields:
--     try            asks the client to start the action
--     hasStarted     returns whether the hero has started it. Without this function, the action is tried only once.
--     onStarted      called when the hero has started it
--     allowedStates  the states in which it can start, such as "actions.STANDING", or nil for all states
--     undo           called if the action was tried but is cancelled before it has started. It could still start otherwise.
--     isMovement     true if the hero only walks
--     isMounting     true if the hero mounts or dismounts
local entities = require("entities")
local data = require("data")
local events = require("events")
local reasons = require("play.reasons")
local sounds = require("sounds")
local texts = require("texts")

local wrapper = Kestrun.KxLuaWrapper

local function createSet(...)
    local members = {}
    for _, state in ipairs({ ... }) do members[state] = true end
    return members
end

local actions = {
    STANDING = createSet(entities.STANDING, entities.SHOWING, entities.GESTURING),
    STANDING_OR_RUNNING = createSet(entities.STANDING, entities.SHOWING, entities.GESTURING, entities.RUNNING),
}

-- States that end by themselves, and that no action can interrupt.
local BLOCKING_STATES = createSet(entities.FLOATING, entities.FLYING, entities.LYING, entities.GETTING_UP, entities.DYING,
    entities.STUNNED, entities.FROZEN, entities.ROLLING, entities.JUMPING)
-- Those of them that last long. A sound confirms that the action is waiting.
local LONG_STATES = createSet(entities.STUNNED, entities.FROZEN, entities.JUMPING)
-- States that don't end by themselves, and how to end them.
local END_STATE = {
    [entities.GATHERING] = function(id) wrapper.OnUpdateCollectState(id, false) end,
    -- The property "impart" says how an entity sits. If it is 0, the entity doesn't sit.
    [entities.SITTING] = function(id) wrapper.UpdateEntityProp(id, "impart", 0) end,
}
-- Seconds after which a waiting action is refused, because it would surprise the player. No state lasts this long.
local TIMEOUT = 4

-- The action that hasn't started yet, or nil.
local waiting
-- The frame in which an action was tried last. The result isn't known before the next frame.
local lastTryFrame

local function isBlocked(hero)
    if BLOCKING_STATES[hero.state] then return true end
    -- The client sets the skill to 0 as soon as the hero can interrupt an attack.
    return hero.state == entities.ATTACKING and (hero.skill or 0) ~= 0
end

-- Ends a state that doesn't end by itself, such as sitting. Returns whether the hero was in one.
local function endState(hero)
    local endIt = END_STATE[hero.state]
    if endIt then endIt(hero.id) end
    return endIt ~= nil
end

-- Tells the player that something isn't possible now: with a text that says why, or only with a sound.
function actions.refuse(reason)
    if reason then reasons.show(reason) else sounds.play("error") end
end

-- Tells the player that an action will start a little later.
local function confirm(hero)
    if LONG_STATES[hero.state] then sounds.play("click") end
end

-- Cancels the waiting action.
function actions.cancel()
    local action = waiting
    waiting = nil
    if action and action.isTried and action.undo and entities.getHero() then action.undo() end
end

-- Ends the waiting if the hero has started the action.
local function checkStarted(hero)
    local action = waiting
    if not action.isTried or not action.hasStarted(hero) then return end
    waiting = nil
    if action.onStarted then action.onStarted(hero) end
end

-- Returns whether the hero can't do an action at all, and the text that says why, if the player can't see it. A
-- defeated hero can only walk, and not even that while it lies on the ground. A passenger can only dismount.
local function findProblem(hero, action)
    if not hero then return true end
    if entities.isDefeated(hero) and (hero.isDead or not action.isMovement) then return true end
    if not entities.isPassenger(hero) or action.isMounting then return false end
    local driver = entities.all[hero.driverId]
    return true, driver and texts.isPassenger:format(driver.name)
end

-- Starts an action, or lets it wait. Returns false if it was refused.
function actions.start(action)
    local hero = entities.getHero()
    local isRefused, reason = findProblem(hero, action)
    if isRefused then
        actions.refuse(reason)
        return false
    end
    actions.cancel()
    waiting, action.timeout = action, Engine.Time.ExactNow + TIMEOUT
    wrapper.RoleStopSkill(hero.id)
    actions.step()
    if waiting == action then confirm(hero) end
    return true
end

function actions.isWaiting() return waiting ~= nil end

local STEERING = { isMovement = true }

-- Must be called in each frame in which the player steers the hero. This cancels a waiting walk or action that needs a
-- standing hero, and lets a sitting hero get up. "isNew" is true in the first frame. If the hero can't move, the player
-- learns why then.
function actions.startSteering(isNew)
    local hero = entities.getHero()
    if isNew then
        local isRefused, reason = findProblem(hero, STEERING)
        if isRefused then actions.refuse(reason) else confirm(hero) end
    end
    local mustCancel = waiting and (waiting.isMovement or waiting.allowedStates == actions.STANDING)
    if mustCancel then actions.cancel() end
    wrapper.RoleStopSkill(entities.heroId)
    endState(hero)
end

-- Tries the waiting action. Runs in each frame.
function actions.step()
    local hero = entities.getHero()
    if not hero then waiting = nil end
    if waiting and waiting.hasStarted then checkStarted(hero) end
    local action = waiting
    if not action then return end

    if Engine.Time.ExactNow > action.timeout then
        actions.cancel()
        actions.refuse()
        return
    end
    if isBlocked(hero) then return end
    local isEnding = endState(hero)
    if isEnding then return end

    -- Right after the hero's arrival, its state isn't known yet.
    local isWrongState = action.allowedStates and hero.state and not action.allowedStates[hero.state]
    if isWrongState then
        wrapper.RoleStop(hero.id)
        return
    end

    if lastTryFrame == Engine.Time.Frame then return end
    action.isTried, lastTryFrame = true, Engine.Time.Frame
    if not action.hasStarted then waiting = nil end
    action.try(hero)
end

-- The client reports changes of the hero's state at once. During an attack it also reports the skill, and 0 as soon as
-- the hero can interrupt it.
data.listen(data.HERO, function(record)
    local hero = entities.getHero()
    if not hero or not record.state and not record.skill then return end
    -- After an interrupted attack, the client doesn't report the 0.
    if record.state and record.state ~= entities.ATTACKING then hero.skill = 0 end
    if waiting and waiting.hasStarted then checkStarted(hero) end
    if record.skill == 0 then actions.step() end
end)

events.listen(events.HERO_REMOVED, actions.cancel)

return actions
