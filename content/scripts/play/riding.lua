-- The hero on a horse: alone, with a passenger, or as the passenger of another player, who steers then.
local entities = require("entities")
local blessings = require("play.blessings")
local data = require("data")
local achievements = require("achievements")
local effects = require("effects")
local events = require("events")
local messages = require("messages")
local place = require("place")
local actions = require("play.actions")
local server = require("server")
local texts = require("texts")

local wrapper = Kestrun.KxLuaWrapper
-- The value of "rideId" for an entity on its own horse.
local ON_HORSE = 1
-- The row of the effect with which a horse appears and disappears.
local MIST_EFFECT = 19
-- Seconds after a hit in which the hit is the reason for the end of a ride.
local THROWN_OFF_TIME = 0.8
-- Seconds after the hero was a passenger in which the driver still counts as the recent one.
local RECENT_DRIVER_TIME = 3
-- Seconds after an entity has appeared in which the client still reports whether it rides. There is no mist then.
local APPEARING_TIME = 0.5

-- "WIDTH" is the distance in metres from a rider to other entities, so that the horse doesn't stand inside them.
local riding = { WIDTH = 2.2 }
-- Whether the client keeps the hero at its position because it is a passenger.
local isLocked = false
-- The last driver of the hero, when the hero was a passenger last, and when somebody has hit the hero last.
local driver, passengerTime, hitTime = nil, 0, 0
-- When each entity has appeared, and whether it rides, by its ID.
local appearTimes, areRiding = {}, {}

function riding.hasHorse() return (entities.getHero().rideMagicId or 0) ~= 0 end

-- Returns whether the hero has ever ridden its own horse.
function riding.hasRidden() return achievements.has(achievements.RODE_HORSE) end

-- Returns whether an entity is on a horse, also as a passenger.
function riding.isRiding(entity) return entity.rideId == ON_HORSE or entities.isPassenger(entity) end

-- Returns whether an entity is another player who rides without a passenger.
function riding.hasFreeSeat(entity)
    return entity.kind == entities.PLAYER and entity.rideId == ON_HORSE and (entity.driverId or 0) == 0
end

-- The client shows the change at once. The server may refuse it afterwards.
local function setRiding(hero, isRiding)
    if not entities.isPassenger(hero) then wrapper.UpdateEntityProp(hero.id, "rideId", isRiding and ON_HORSE or 0) end
    server.request("ride", { isRiding = isRiding }, function(reply)
        if reply.retcode ~= 0 then
            wrapper.UpdateEntityProp(hero.id, "rideId", 0)
        elseif isRiding then
            achievements.add(achievements.RODE_HORSE)
        end
    end)
end

function riding.dismount(hero)
    if riding.isRiding(hero) then setRiding(hero, false) end
end

-- Lets the hero mount or dismount. Returns false if it can't now.
function riding.toggle()
    local isMounting = not riding.isRiding(entities.getHero())
    if blessings.getMonsterShape() then
        actions.refuse(texts.ramLimits)
        return false
    end
    if isMounting and not riding.hasHorse() then
        actions.refuse(texts.noHorse)
        return false
    end
    return actions.start({
        isMounting = true,
        allowedStates = actions.STANDING_OR_RUNNING,
        try = function(hero) setRiding(hero, isMounting) end,
    })
end

-- A rider can only stand and run. Everything else ends the ride. Where the server knows the hero's state, it does this.
data.listen(data.HERO, function(record)
    local hero = entities.getHero()
    if not record.state or not hero or hero.rideId ~= ON_HORSE then return end
    local canRide = record.state == entities.STANDING or record.state == entities.RUNNING
    if not canRide and place.isClientControlled() then setRiding(hero, false) end
end)

-- Lets the hero mount behind another player.
function riding.sitBehind(entity)
    actions.start({
        allowedStates = actions.STANDING,
        try = function() server.request("sitBehind", { eid = entity.id }) end,
    })
end

events.listen(events.ENTITY_ADDED, function(id) appearTimes[id], areRiding[id] = Engine.Time.RealNow, nil end)
events.listen(events.ENTITY_REMOVED, function(id) appearTimes[id], areRiding[id] = nil, nil end)
events.listen(events.SCENE_CHANGE, function() appearTimes, areRiding = {}, {} end)

-- Notices when an entity mounts or dismounts, and shows the mist.
local function onEntityChanged(record)
    local id, entity = record.id, entities.all[record.id]
    if not entity or not appearTimes[id] then return end
    local isRiding = riding.isRiding(entity)
    if isRiding == (areRiding[id] or false) then return end
    areRiding[id] = isRiding

    local now = Engine.Time.RealNow
    local wasThrownOff = id == entities.heroId and not isRiding and now < hitTime + THROWN_OFF_TIME
    if wasThrownOff then messages.add(texts.thrownOff) end
    if now - appearTimes[id] <= APPEARING_TIME then return end

    if entities.isPassenger(entity) then
        -- A passenger disappears at its old position and appears on the driver's horse.
        effects.play(MIST_EFFECT, entity.x, entity.y, entity.z)
        effects.playOn(entity.driverId, MIST_EFFECT)
    else
        effects.playOn(id, MIST_EFFECT)
    end
end

data.listen(data.HERO, onEntityChanged)
data.listen(data.ENTITY, onEntityChanged)

events.listen(events.DAMAGE, function(_, targetId)
    if targetId == entities.heroId then hitTime = Engine.Time.RealNow end
end)

-- Returns whether the hero is a passenger of this entity, or was one until a moment ago.
function riding.wasRecentDriver(entity)
    return entity == driver and Engine.Time.RealNow < passengerTime + RECENT_DRIVER_TIME
end

-- Keeps the hero at the driver's position while it is a passenger. Runs in each frame.
function riding.step()
    local hero = entities.getHero()
    if not hero then return end
    local isPassenger = entities.isPassenger(hero)
    if isPassenger ~= isLocked then
        isLocked = isPassenger
        wrapper.SetHeroLocked(isPassenger)
    end
    if not isPassenger then return end

    driver, passengerTime = entities.all[hero.driverId], Engine.Time.RealNow
    -- The client shows a passenger as a part of the driver's horse, and then hides the passenger's own model ("hideState").
    -- Before that, the player would see how the hero jumps to the new position.
    if driver and hero.hideState and entities.getDistance(hero, driver) > 0 then
        wrapper.RolePosition(hero.id, driver.x, driver.y, driver.z)
    end
end

return riding
