-- The hero on horseback: alone, with a guest behind him, or behind another rider, who leads then.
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
local RIDES = 1
-- Out of which a horse comes, and into which it goes.
local MIST = 19
-- Seconds after a blow in which it is what has thrown him off.
local THROWN = 0.8
-- Seconds after a ride behind somebody in which his going elsewhere is why it has ended.
local PARTING = 3
-- Seconds in which the client still hears how somebody comes into the picture, with or without his horse.
local COMING = 0.5

-- Metres from a rider's middle to others, so that the horse doesn't stand in them.
local riding = { WIDTH = 2.2 }
-- Whether he is held on a seat behind somebody, whose that is or was last, and until when; and when he was struck last.
local isHeld, rider, sat, struck = false, nil, 0, 0
-- By id, when somebody has come, and whether he rides.
local came, rides = {}, {}

function riding.hasHorse() return (entities.getHero().rideMagicId or 0) ~= 0 end

function riding.hasRidden() return achievements.has(achievements.RODE_HORSE) end

function riding.isRiding(entity) return entity.rideId == RIDES or entities.isPassenger(entity) end

-- Somebody else who rides, and nobody sits behind him.
function riding.hasFreeSeat(entity)
    return entity.kind == entities.PLAYER and entity.rideId == RIDES and (entity.driverId or 0) == 0
end

local function mount(own, wants)
    if not entities.isPassenger(own) then wrapper.UpdateEntityProp(own.id, "rideId", wants and RIDES or 0) end
    server.request("ride", { isRiding = wants }, function(reply)
        if reply.retcode ~= 0 then
            wrapper.UpdateEntityProp(own.id, "rideId", 0)
        elseif wants then
            achievements.add(achievements.RODE_HORSE)
        end
    end)
end

function riding.dismount(own)
    if riding.isRiding(own) then mount(own, false) end
end

-- He mounts, or gets off. That is seen at once; the server may say otherwise.
function riding.toggle()
    local wants, isBeast = not riding.isRiding(entities.getHero()), blessings.getMonsterShape() ~= nil
    -- No horse carries a ram.
    if isBeast or wants and not riding.hasHorse() then
        actions.refuse(isBeast and texts.beast or texts.noHorse)
        return false
    end
    return actions.start({ isRide = true, from = actions.MOVING, try = function(own) mount(own, wants) end })
end

-- On horseback he stands or runs, and does nothing else. The server sees to that where it knows how he is.
data.listen(data.HERO, function(record)
    local own = entities.getHero()
    if record.state and own and own.rideId == RIDES and record.state ~= entities.STANDING and record.state ~= entities.RUNNING and
        place.isClientControlled() then
        mount(own, false)
    end
end)

-- Up behind somebody who has a seat.
function riding.sitBehind(entity)
    actions.start({ from = actions.STANDING, try = function() server.request("sitBehind", { eid = entity.id }) end })
end

events.listen(events.ENTITY_ADDED, function(id) came[id], rides[id] = Engine.Time.RealNow, nil end)
events.listen(events.ENTITY_REMOVED, function(id) came[id], rides[id] = nil, nil end)
events.listen(events.SCENE_CHANGE, function() came, rides = {}, {} end)

local function showMist(record)
    local id, entity = record.id, entities.all[record.id]
    local isRiding = entity ~= nil and riding.isRiding(entity)
    if not entity or not came[id] or isRiding == (rides[id] or false) then return end
    rides[id] = isRiding
    if id == entities.heroId and not isRiding and Engine.Time.RealNow < struck + THROWN then messages.add(texts.thrownOff) end
    if Engine.Time.RealNow - came[id] <= COMING then return end
    local isBehind = entities.isPassenger(entity)
    -- Who sits behind somebody is seen on that one's horse, and no longer where he stood.
    if isBehind then effects.play(MIST, entity.x, entity.y, entity.z) end
    wrapper.AddEffectToEntity(isBehind and entity.driverId or id, MIST, 0)
end

data.listen(data.HERO, showMist)
data.listen(data.ENTITY, showMist)

events.listen(events.DAMAGE, function(_, id)
    if id == entities.heroId then struck = Engine.Time.RealNow end
end)

-- Whether he sits behind somebody, or did until a moment ago.
function riding.wasRecentDriver(entity) return entity == rider and Engine.Time.RealNow < sat + PARTING end

-- Each frame: a guest is where the horse is, once he is seen on it and no longer beside it.
function riding.step()
    local own = entities.getHero()
    if not own then return end
    local isBehind = entities.isPassenger(own)
    if isBehind ~= isHeld then
        isHeld = isBehind
        wrapper.SetHeroLocked(isBehind)
    end
    if not isBehind then return end
    rider, sat = entities.all[own.driverId], Engine.Time.RealNow
    if rider and own.hideState and entities.getDistance(own, rider) > 0 then
        wrapper.RolePosition(own.id, rider.x, rider.y, rider.z)
    end
end

return riding
