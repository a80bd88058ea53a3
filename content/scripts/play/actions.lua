-- What the player presses happens now, or as soon as the hero may leave what he is about, or is refused with a sound: never much
-- later, and never as something else. One press waits, the latest. It ends the chain of blows, and is tried anew in each frame
-- until his state shows it, whatever comes in between.
--
--     press.make({ try = function(own) … end, shows = function(own) return own.state == beings.ROLLS end })
--
-- "try" asks the client for it. Without "shows" once is enough. "begun" hears when it has come to it. "from" are the states out of
-- which the client lets it begin, if not all. "undo" takes back what was tried and hasn't begun, or it would still come, after
-- whatever has taken its place.
local entities = require("entities")
local data = require("data")
local events = require("events")
local reasons = require("play.reasons")
local sounds = require("sounds")
local texts = require("texts")

local wrapper = Kestrun.KxLuaWrapper

local function set(...)
    local members = {}
    for _, state in ipairs({ ... }) do members[state] = true end
    return members
end

local actions = {
    STANDING = set(entities.STANDING, entities.SHOWING, entities.GESTURING),
    MOVING = set(entities.STANDING, entities.SHOWING, entities.GESTURING, entities.RUNNING),
}

-- What ends by itself, and not before; so does a blow until its skill says that he may leave it.
local HOLDING = set(entities.FLOATING, entities.FLYING, entities.LYING, entities.GETTING_UP, entities.DYING,
    entities.STUNNED, entities.FROZEN, entities.ROLLING,
    entities.JUMPING)
-- Of those, what lasts so long that the player hears at once that his press was heard.
local LONG = set(entities.STUNNED, entities.FROZEN, entities.JUMPING)
-- What doesn't end by itself, and how he ends it.
local RESTS = {
    [entities.GATHERING] = function(id) wrapper.OnUpdateCollectState(id, false) end,
    [entities.SITTING] = function(id) wrapper.UpdateEntityProp(id, "impart", 0) end,
}
-- Seconds after which it would surprise him. Nothing holds him for so long.
local PATIENCE = 4

local waiting
-- The frame in which something was tried last. Until the next one nobody knows what has come of it.
local tried

local function isHeld(own)
    return HOLDING[own.state] or own.state == entities.ATTACKING and (own.skill or 0) ~= 0
end

local function rise(own)
    local rest = RESTS[own.state]
    if rest then rest(own.id) end
    return rest ~= nil
end

-- "Not now", and why where he can't see that.
function actions.refuse(why)
    if why then reasons.show(why) else sounds.play("error") end
end

-- "In a moment."
local function confirm(own)
    if LONG[own.state] then sounds.play("click") end
end

function actions.cancel()
    local deed = waiting
    waiting = nil
    if deed and deed.isTried and deed.undo and entities.getHero() then deed.undo() end
end

-- Whether it has come to what waits.
local function settle(own)
    local deed = waiting
    if not deed.isTried or not deed.shows(own) then return end
    waiting = nil
    if deed.begun then deed.begun(own) end
end

-- Why it can't be: a shade does nothing but walk, who lies there not even that, and whom another rider carries can only get off.
local function findReason(own, deed)
    if not own or entities.isDefeated(own) and (own.isDead or not deed.isWay) then return true end
    if not entities.isPassenger(own) or deed.isRide then return false end
    local rider = entities.all[own.driverId]
    return true, rider and texts.guest:format(rider.name)
end

-- False when it is refused.
function actions.start(deed)
    local own = entities.getHero()
    local isRefused, why = findReason(own, deed)
    if isRefused then
        actions.refuse(why)
        return false
    end
    actions.cancel()
    waiting, deed.due = deed, Engine.Time.ExactNow + PATIENCE
    wrapper.RoleStopSkill(own.id)
    actions.step()
    if waiting == deed then confirm(own) end
    return true
end

function actions.isWaiting() return waiting ~= nil end

-- The player leads him by hand: he gets up, and strikes, rolls or mounts on his way, but nothing else. Who has just begun to hears
-- why he can't.
function actions.startSteering(isNew)
    local own = entities.getHero()
    if isNew then
        local isRefused, why = findReason(own, { isWay = true })
        if isRefused then actions.refuse(why) else confirm(own) end
    end
    if waiting and (waiting.isWay or waiting.from == actions.STANDING) then actions.cancel() end
    wrapper.RoleStopSkill(entities.heroId)
    rise(own)
end

-- Each frame.
function actions.step()
    local own = entities.getHero()
    if not own then waiting = nil end
    if waiting and waiting.shows then settle(own) end
    local deed = waiting
    if not deed then return end
    if Engine.Time.ExactNow > deed.due then
        actions.cancel()
        actions.refuse()
        return
    end
    if isHeld(own) or rise(own) then return end
    -- Nobody may have told yet what he does.
    if deed.from and own.state and not deed.from[own.state] then
        wrapper.RoleStop(own.id)
        return
    end
    if tried == Engine.Time.Frame then return end
    deed.isTried, tried = true, Engine.Time.Frame
    if not deed.shows then waiting = nil end
    deed.try(own)
end

-- The client tells at once what he does ("state"), and of a blow its skill, or 0 from when on he may leave it.
data.listen(data.HERO, function(record)
    local own = entities.getHero()
    if not own or not record.state and not record.skill then return end
    -- A blow that was cut off says no more.
    if record.state and record.state ~= entities.ATTACKING then own.skill = 0 end
    if waiting and waiting.shows then settle(own) end
    if record.skill == 0 then actions.step() end
end)

events.listen(events.HERO_REMOVED, actions.cancel)

return actions
