-- Everybody in the scene, by id: name, kind, place (x, y, z), and what the client tells of him, such as hp, hpMax and level.
local data = require("data")
local events = require("events")
local routines = require("routines")
local tables = require("tables")
local texts = require("texts")

-- By the client's numbers: who somebody is ("kind"), and what he does ("state").
local entities = {
    PLAYER = 1, MONSTER = 2, DOODAD = 4, DROP = 5, HERO = 6, NPC = 8, PLANT = 9, PET = 12, DEPUTY = 13, LOOT = 20,
    STANDING = 1, RUNNING = 2, ATTACKING = 3, STAGGERING = 4, SWAYING = 5, FLOATING = 6, FLYING = 7, LYING = 8, GETTING_UP = 9, DYING = 10,
    STUNNED = 11, FROZEN = 12, ROLLING = 13, APPEARING = 14, SHOWING = 15, GATHERING = 17, SITTING = 18, GESTURING = 19, JUMPING = 20,
    -- From this number on the client has made them, and not the server.
    FIRST_CLIENT_ID = 2147483648,
    all = {},
}

-- The player's own; nil until he stands in the scene.
function entities.getHero() return entities.all[entities.heroId] end

-- Defeated: he lies there, or walks as a shade until he gets up.
function entities.isDefeated(entity) return entity.isDead == true or entity.isSoul == 1 end

-- He sits behind another rider.
function entities.isPassenger(entity) return (entity.driverId or 0) ~= 0 and entity.driverId ~= entity.id end

-- Metres by which a horse lifts whoever sits on it; 0 for all others.
function entities.getRideHeight(entity) return ((entity.rideId or 0) ~= 0 or entities.isPassenger(entity)) and 0.8 or 0 end

-- Who sits behind somebody; nil for nobody.
function entities.findPassenger(entity)
    for _, other in pairs(entity.driverId == entity.id and entities.all or {}) do
        if other ~= entity and other.driverId == entity.id then return other end
    end
end

-- What somebody is called, and who sits behind him.
function entities.getDisplayName(entity)
    local guest = entities.findPassenger(entity)
    return guest and texts.both:format(entity.name, guest.name) or entity.name
end

-- The client tells nothing of the ways of those who are out of view. Where they are by now, it says when it is asked.
function entities.updatePosition(entity)
    local isThere, x, y, z = Kestrun.KxLuaWrapper.Locate(entity.id)
    if isThere then entity.x, entity.y, entity.z = x, y, z end
end

function entities.updateAllPositions()
    for _, entity in pairs(entities.all) do entities.updatePosition(entity) end
end

function entities.getDistance(a, b)
    return math.sqrt((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2)
end

-- How many degrees "b" stands beside a direction in which one looks from "a": to the right, or less than 0 to the left.
function entities.getAngle(a, b, yaw)
    return (math.deg(math.atan(b.x - a.x, b.z - a.z)) - yaw + 180) % 360 - 180
end

-- Where one stands who comes from "a" and stops so many metres before "b".
function entities.getPointBefore(a, b, distance)
    local part = math.min(1, distance / math.max(entities.getDistance(a, b), 0.01))
    return { x = b.x + (a.x - b.x) * part, y = b.y, z = b.z + (a.z - b.z) * part }
end

-- Where "a" goes first, so that its way to a place leads by "other" and not through him. From there the rest of it does so, too.
-- Where he stands there himself, it ends before him.
function entities.getDetour(a, other, room, place)
    if entities.getDistance(other, place) < room then return entities.getPointBefore(a, other, room) end
    local wayX, wayZ, toX, toZ = place.x - a.x, place.z - a.z, other.x - a.x, other.z - a.z
    local part = (toX * wayX + toZ * wayZ) / math.max(wayX ^ 2 + wayZ ^ 2, 0.01)
    local sideX, sideZ = wayX * math.min(part, 1) - toX, wayZ * math.min(part, 1) - toZ
    local away = math.sqrt(sideX ^ 2 + sideZ ^ 2)
    if part <= 0 or away >= room then return place end
    if away < 0.01 then
        sideX, sideZ = wayZ, -wayX
        away = math.max(math.sqrt(wayX ^ 2 + wayZ ^ 2), 0.01)
    end
    local far = 1.2 * room / away
    return { x = other.x + sideX * far, y = other.y, z = other.z + sideZ * far }
end

-- Monsters of this type guard a place. They are huge, and stand by themselves in the window.
local GUARDIAN = 3

function entities.isGuardian(entity) return entity.guards end

-- How far from somebody's middle others stand, in metres, besides what their blows reach.
function entities.getExtraRadius(entity) return entities.isGuardian(entity) and 0.6 or 0 end

-- What hung above one with this number goes before anybody else hears of it, and hangs up something new.
events.listen(events.ENTITY_ADDED, function(id)
    Kestrun.KxLuaWrapper.DestroyEntityHudMeshes(id)
    local told = Kestrun.KxLuaWrapper.GetThumbData(id)
    local entity = entities.all[id] or {}
    local isPlayer = told.etype == entities.HERO or told.etype == entities.PLAYER
    entity.id, entity.kind, entity.name = id, told.etype, texts.short(isPlayer and told.name or texts.called(told.name) or "")
    entity.x, entity.y, entity.z = told.posX, told.posY, told.posZ
    entity.row, entity.speed, entity.home = told.cfgId, told.speed, told.distId
    entity.model, entity.calling, entity.level = told.modelId, told.profession, told.level
    entity.hpMax, entity.owner, entity.state = entity.hpMax or told.hpMax, told.belongID, told.state
    entity.guards = told.etype == entities.MONSTER and tables.row("monster", told.cfgId).monsterType == GUARDIAN
    entities.all[id] = entity
    if told.etype == entities.HERO then
        entities.heroId = id
        -- The client calls everybody who plays alone a wanderer.
        if not Kestrun.GlobalConstant.IS_NETWORK then entity.name = Kestrun.KxLuaHelper.GetConnectParam().rolename end
    end
end)

events.listen(events.ENTITY_REMOVED, function(id)
    Kestrun.KxLuaWrapper.DestroyEntityHudMeshes(id)
    entities.all[id] = nil
    if id == entities.heroId then events.raise(events.HERO_REMOVED) end
end)

events.listen(events.SCENE_CHANGE, function()
    for id in pairs(entities.all) do entities.all[id] = nil end
    entities.heroId = nil
    events.raise(events.HERO_REMOVED)
end)

-- In the next frame: who has just come has no life for a moment.
local function tellOfFall(entity)
    routines.start(function()
        routines.wait()
        if entities.all[entity.id] == entity and entity.isDead then events.raise(events.ENTITY_DEFEATED, entity.id) end
    end)
end

local function take(record)
    local entity = entities.all[record.id]
    if not entity then return end
    local wasDead, wasFallen = entity.isDead, entities.isDefeated(entity)
    for name, value in pairs(record) do entity[name] = value end
    -- Who came in another shape has his own again.
    entity.model = record.modelId or entity.model
    if record.hp then entity.isDead = record.hp <= 0 end
    if entity.isDead and not wasDead then tellOfFall(entity) end
    if wasFallen and not entities.isDefeated(entity) then events.raise(events.ENTITY_REVIVED, entity.id) end
end

data.listen(data.HERO, take)
data.listen(data.ENTITY, take)
data.listen(data.POSITION, function(record)
    local entity = entities.all[record.id]
    if entity then entity.x, entity.y, entity.z = record["1"], record["2"], record["3"] end
end)

return entities
