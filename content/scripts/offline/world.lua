-- Takes the server's part in single-player mode: creates everything that lives in a place, and applies the rules of the valley. The other
-- modules in this folder handle the details.
require("offline.requests")
require("offline.horses")
require("offline.blessings")
local monsters = require("offline.monsters")
local entities = require("entities")
local events = require("events")
local experience = require("offline.experience")
local place = require("place")
local routines = require("routines")
local tables = require("tables")
local drops = require("offline.drops")

local wrapper = Kestrun.KxLuaWrapper
-- The kinds of entities, by the names of their tables in the file of a place.
local KINDS = { monster = entities.MONSTER, npc = entities.NPC, plant = entities.PLANT, doodad = entities.DOODAD }
-- Seconds from the defeat of an entity until its body disappears, and until another entity replaces it.
local FADE_TIME, RESPAWN_TIME = tables.parameter("beastFadeTime"), tables.parameter("beastAbsence")
-- Seconds until a plant grows again.
local GROW_TIME = tables.parameter("plantAbsence")
-- The value of "pkMode" with which players can't attack each other.
local PEACE = 1

local world = {}
-- The entities that this module has created in the current place, by their IDs: the kind, and the key in the file of the place. Monsters
-- that another script has created are there without a key, because nothing replaces them.
local spawned = {}

local function spawn(kind, key)
    local id = wrapper.CreateEntity(kind, key)
    if id ~= 0 then spawned[id] = { kind = kind, key = key } end
end

local function spawnInhabitants()
    spawned = {}
    local inhabitants = place.loadInhabitants()
    for name, kind in pairs(KINDS) do
        for key, spawnPoint in pairs(inhabitants[name]) do
            if spawnPoint.spawnOnStart then spawn(kind, key) end
        end
    end
end

-- Removes a defeated entity after some time, and creates another one later. The hero gets experience and items for a monster.
local function onDefeated(id)
    local entity, info, currentSpawned = entities.all[id], spawned[id], spawned
    if not entity or not info then return end
    if entity.kind == entities.MONSTER then
        drops.dropItems(entity)
        experience.gain(entity)
    end
    routines.start(function()
        routines.wait(FADE_TIME)
        wrapper.RemoveEntity(id)
        routines.wait(RESPAWN_TIME - FADE_TIME)
        -- The table is another one if the hero has left the place.
        if spawned == currentSpawned and info.key then spawn(info.kind, info.key) end
    end)
end

-- Lets a plant grow again after somebody has picked it.
local function onRemoved(id)
    local info, currentSpawned = spawned[id], spawned
    if not info or info.kind ~= entities.PLANT then return end
    routines.start(function()
        routines.wait(GROW_TIME)
        if spawned == currentSpawned then spawn(info.kind, info.key) end
    end)
end

local function onAdded(id)
    local entity = entities.all[id]
    if entity.kind == entities.HERO or entity.kind == entities.PLAYER then
        wrapper.UpdateEntityProp(id, "pkMode", PEACE)
        -- The client creates heroes on their horses.
        wrapper.UpdateEntityProp(id, "rideId", 0)
    elseif entity.kind == entities.MONSTER and entity.spawnId ~= 0 and not place.isSinglePlayer then
        -- In single-player places, such as the hollow, other scripts control the monsters, also if there is a server.
        spawned[id] = spawned[id] or { kind = entity.kind }
        monsters.add(entity)
    end
end

-- Pauses the game while its window is minimised, because no other player needs it. While a scene loads, the game must continue.
local function setPausedWhenMinimised(isPaused) Engine.App.RunInBackground = not isPaused end

-- Starts the single-player mode. Must be called before the first place opens.
function world.start()
    setPausedWhenMinimised(true)
    events.listen(events.SCENE_OPENED, function()
        setPausedWhenMinimised(true)
        spawnInhabitants()
    end)
    events.listen(events.SCENE_CHANGE, function()
        setPausedWhenMinimised(false)
        spawned = {}
    end)
    events.listen(events.ENTITY_DEFEATED, onDefeated)
    events.listen(events.VICTORY, function(guardian)
        drops.winTrophy(guardian)
        experience.gain(guardian)
    end)
    events.listen(events.VICTORY_SHOWN, drops.dropTrophy)
    events.listen(events.ENTITY_ADDED, onAdded)
    events.listen(events.ENTITY_REMOVED, onRemoved)
    events.listen(events.DAMAGE, function(attackerId, id) monsters.onAttacked(id, attackerId) end)
end

return world
