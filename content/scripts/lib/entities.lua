-- Knows all entities in the scene: players, monsters, things and so on. entities.all[id] is a table with what the client has reported
-- about an entity: its name, kind, position (x, y, z), state, and properties such as hp, hpMax and level.
local data = require("data")
local events = require("events")
local routines = require("routines")
local tables = require("tables")
local texts = require("texts")

local entities = {
    -- The kinds of entities, as the client numbers them. A doodad is an object that the hero can use, such as a banner stone or a kite.
    -- A drop is an item on the ground, and loot is an item that flies to an entity. The deputy is the squire, who fights beside the hero.
    PLAYER = 1, MONSTER = 2, DOODAD = 4, DROP = 5, HERO = 6, NPC = 8, PLANT = 9, PET = 12, DEPUTY = 13, LOOT = 20,
    -- The states of entities, as the client numbers them. Hits can make an entity stagger, sway a little, float or fly. A showing entity
    -- plays the motion "show", such as a greeting.
    STANDING = 1, RUNNING = 2, ATTACKING = 3, STAGGERING = 4, SWAYING = 5, FLOATING = 6, FLYING = 7, LYING = 8, GETTING_UP = 9,
    DYING = 10, STUNNED = 11, FROZEN = 12, ROLLING = 13, APPEARING = 14, SHOWING = 15, GATHERING = 17, SITTING = 18,
    GESTURING = 19, JUMPING = 20,
    -- Entities with this ID or a greater one were created by the client, not by the server.
    FIRST_CLIENT_ID = 2147483648,
    all = {},
}

-- Monsters of this type are the guardians of places. They are huge, and have a health bar of their own in the window.
local GUARDIAN_TYPE = 3
-- In metres.
local HORSE_HEIGHT, GUARDIAN_EXTRA_RADIUS = 0.8, 0.6
-- A detour leads past another entity at this many times the necessary distance. Otherwise its second part would come too near again.
local DETOUR_FACTOR = 1.2

-- Returns the player's own hero, or nil while it isn't in the scene.
function entities.getHero() return entities.all[entities.heroId] end

-- Returns whether an entity has no health. It lies on the ground, or walks as a shade until it is revived.
function entities.isDefeated(entity) return entity.isDead == true or entity.isSoul == 1 end

-- Returns whether an entity sits behind another rider.
function entities.isPassenger(entity) return (entity.driverId or 0) ~= 0 and entity.driverId ~= entity.id end

-- Returns by how many metres a horse lifts its rider and passenger. This is 0 for entities that aren't on a horse.
function entities.getRideHeight(entity)
    local isRiding = (entity.rideId or 0) ~= 0 or entities.isPassenger(entity)
    return isRiding and HORSE_HEIGHT or 0
end

-- Returns the entity that sits behind a rider, or nil.
function entities.findPassenger(entity)
    if entity.driverId ~= entity.id then return nil end
    for _, other in pairs(entities.all) do
        if other ~= entity and other.driverId == entity.id then return other end
    end
end

-- Returns the name of an entity, together with that of its passenger.
function entities.getDisplayName(entity)
    local passenger = entities.findPassenger(entity)
    return passenger and texts.twoNames:format(entity.name, passenger.name) or entity.name
end

-- Updates the position of an entity. The client doesn't report the movement of entities that are out of view.
function entities.updatePosition(entity)
    local isInScene, x, y, z = Kestrun.KxLuaWrapper.TryGetPosition(entity.id)
    if isInScene then entity.x, entity.y, entity.z = x, y, z end
end

function entities.updateAllPositions()
    for _, entity in pairs(entities.all) do entities.updatePosition(entity) end
end

-- Returns the distance between two positions on the map. Heights are ignored, as in all functions below.
function entities.getDistance(a, b)
    return math.sqrt((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2)
end

-- Returns the angle in degrees between the direction "yaw" and the direction from "a" to "b". It is negative if "b" is on the left.
function entities.getAngle(a, b, yaw)
    return (math.deg(math.atan(b.x - a.x, b.z - a.z)) - yaw + 180) % 360 - 180
end

-- Returns the position on the line from "a" to "b" that is a distance in metres before "b", but not behind "a".
function entities.getPointBefore(a, b, distance)
    local fraction = math.min(1, distance / math.max(entities.getDistance(a, b), 0.01))
    return { x = b.x + (a.x - b.x) * fraction, y = b.y, z = b.z + (a.z - b.z) * fraction }
end

-- Returns where "a" must go first on its way to a target, so that it stays at least "space" metres away from another entity:
--   the target itself, if the direct line doesn't come too near to the other entity
--   a position in front of the other entity, if the target is too near to it
--   otherwise a position beside the other entity, from which "a" can go on to the target
function entities.getDetour(a, other, space, target)
    if entities.getDistance(other, target) < space then return entities.getPointBefore(a, other, space) end

    -- The point on the direct line that is nearest to the other entity, as a fraction of the line. It is negative if the entity is behind
    -- "a".
    local pathX, pathZ, otherX, otherZ = target.x - a.x, target.z - a.z, other.x - a.x, other.z - a.z
    local fraction = (otherX * pathX + otherZ * pathZ) / math.max(pathX ^ 2 + pathZ ^ 2, 0.01)
    -- The offset of that point from the other entity, and how far away it is.
    local sideX, sideZ = pathX * math.min(fraction, 1) - otherX, pathZ * math.min(fraction, 1) - otherZ
    local length = math.sqrt(sideX ^ 2 + sideZ ^ 2)
    if fraction <= 0 or length >= space then return target end

    -- If the line goes through the middle of the other entity, any side is good.
    if length < 0.01 then
        sideX, sideZ = pathZ, -pathX
        length = math.max(math.sqrt(pathX ^ 2 + pathZ ^ 2), 0.01)
    end
    local scale = DETOUR_FACTOR * space / length
    return { x = other.x + sideX * scale, y = other.y, z = other.z + sideZ * scale }
end

function entities.isGuardian(entity) return entity.isGuardian end

-- Returns how many metres others must stay farther away from an entity because of its size.
function entities.getExtraRadius(entity) return entities.isGuardian(entity) and GUARDIAN_EXTRA_RADIUS or 0 end

-- Adds a new entity to the list. If there already is one with this ID, its table is kept and updated.
events.listen(events.ENTITY_ADDED, function(id)
    -- Remove the texts above the old entity before other listeners create new ones.
    Kestrun.KxLuaWrapper.DestroyEntityHudMeshes(id)
    local info = Kestrun.KxLuaWrapper.GetThumbData(id)
    local entity = entities.all[id] or {}
    local isPlayer = info.etype == entities.HERO or info.etype == entities.PLAYER
    -- Other names come from the game's tables, and the player's language can have another text for them.
    local name = isPlayer and info.name or texts.called(info.name) or ""

    entity.id, entity.kind, entity.name = id, info.etype, texts.short(name)
    entity.x, entity.y, entity.z = info.posX, info.posY, info.posZ
    entity.speed, entity.state, entity.level = info.speed, info.state, info.level
    entity.model, entity.calling, entity.owner = info.modelId, info.profession, info.belongID
    entity.hpMax = entity.hpMax or info.hpMax
    -- The row in the table of its kind, and the ID of the spawn point that it belongs to, or 0.
    entity.row, entity.spawnId = info.cfgId, info.distId
    entity.isGuardian = info.etype == entities.MONSTER and tables.row("monster", info.cfgId).monsterType == GUARDIAN_TYPE
    entities.all[id] = entity

    if info.etype == entities.HERO then
        entities.heroId = id
        -- In single-player mode the client gives all heroes the same name.
        if not Kestrun.GlobalConstant.IS_NETWORK then entity.name = Kestrun.KxLuaHelper.GetConnectParam().rolename end
    end
end)

events.listen(events.ENTITY_REMOVED, function(id)
    Kestrun.KxLuaWrapper.DestroyEntityHudMeshes(id)
    entities.all[id] = nil
    if id == entities.heroId then events.raise(events.HERO_REMOVED) end
end)

local function forgetAll()
    for id in pairs(entities.all) do entities.all[id] = nil end
    entities.heroId = nil
    events.raise(events.HERO_REMOVED)
end

events.listen(events.SCENE_CHANGE, forgetAll)
events.listen(events.LEAVING_GAME, forgetAll)

-- Reports a defeat in the next frame, because new entities have no health for a moment.
local function reportDefeat(entity)
    routines.start(function()
        routines.wait()
        local isStillDefeated = entities.all[entity.id] == entity and entity.isDead
        if isStillDefeated then events.raise(events.ENTITY_DEFEATED, entity.id) end
    end)
end

-- Copies the values of a record to its entity, and raises the events that follow from them.
local function updateEntity(record)
    local entity = entities.all[record.id]
    if not entity then return end
    local wasDead, wasDefeated = entity.isDead, entities.isDefeated(entity)
    for name, value in pairs(record) do entity[name] = value end
    -- The client reports the entity's own model as "modelId", but never that of a transformation. So if the entity was added while it was
    -- transformed, it gets its own model here as soon as the transformation ends.
    entity.model = record.modelId or entity.model
    if record.hp then entity.isDead = record.hp <= 0 end

    if entity.isDead and not wasDead then reportDefeat(entity) end
    if wasDefeated and not entities.isDefeated(entity) then events.raise(events.ENTITY_REVIVED, entity.id) end
end

data.listen(data.HERO, updateEntity)
data.listen(data.ENTITY, updateEntity)
data.listen(data.POSITION, function(record)
    local entity = entities.all[record.id]
    if entity then entity.x, entity.y, entity.z = record["1"], record["2"], record["3"] end
end)

return entities
