-- Who plays alone has no server: here are its part of the valley's rules.
require("offline.requests")
require("offline.horses")
require("offline.blessings")
local beasts = require("offline.monsters")
local entities = require("entities")
local events = require("events")
local experience = require("offline.experience")
local place = require("place")
local routines = require("routines")
local tables = require("tables")
local things = require("offline.drops")

local wrapper = Kestrun.KxLuaWrapper
-- Lists of those who live somewhere, in the files of the places.
local KINDS = { monster = entities.MONSTER, npc = entities.NPC, plant = entities.PLANT, doodad = entities.DOODAD }
local FADING, ABSENCE = tables.parameter("beastFadeTime"), tables.parameter("beastAbsence")
-- Players strike at no players.
local PEACE = 1
local GROWING = tables.parameter("plantAbsence")

local world = {}
-- Those of this place, by id: their kind, and the key under which its file has them. Who was brought by another script has none: he
-- lives like all others, but nobody comes in his place.
local homes = {}

local function bring(kind, key)
    local id = wrapper.CreateEntity(kind, key)
    if id ~= 0 then homes[id] = { kind = kind, key = key } end
end

local function open()
    homes = {}
    local lists = place.loadInhabitants()
    for list, kind in pairs(KINDS) do
        for key, home in pairs(lists[list]) do
            if home.spawnOnStart then bring(kind, key) end
        end
    end
end

-- Another one comes after a while.
local function bury(id)
    local entity, home, here = entities.all[id], homes[id], homes
    if not entity or not home then return end
    if entity.kind == entities.MONSTER then
        things.scatter(entity)
        experience.gain(entity)
    end
    routines.start(function()
        routines.wait(FADING)
        wrapper.RemoveEntity(id)
        routines.wait(ABSENCE - FADING)
        if homes == here and home.key then bring(home.kind, home.key) end
    end)
end

-- What was picked grows again.
local function grow(id)
    local home, here = homes[id], homes
    if not home or home.kind ~= entities.PLANT then return end
    routines.start(function()
        routines.wait(GROWING)
        if homes == here then bring(home.kind, home.key) end
    end)
end

-- Who lets the window lie in the task bar finds his game as he left it, for nobody else needs it to go on. A place loads meanwhile.
local function waitForPlayer(waits) Engine.App.RunInBackground = not waits end

-- Listens from the first place on.
function world.start()
    waitForPlayer(true)
    events.listen(events.SCENE_OPENED, function()
        waitForPlayer(true)
        open()
    end)
    events.listen(events.SCENE_CHANGE, function()
        waitForPlayer(false)
        homes = {}
    end)
    events.listen(events.ENTITY_DEFEATED, bury)
    events.listen(events.VICTORY, function(guardian)
        things.win(guardian)
        experience.gain(guardian)
    end)
    events.listen(events.VICTORY_SHOWN, things.leave)
    events.listen(events.ENTITY_ADDED, function(id)
        local kind = entities.all[id].kind
        if kind == entities.HERO or kind == entities.PLAYER then
            wrapper.UpdateEntityProp(id, "pkMode", PEACE)
            -- The client lets people come on their mounts.
            wrapper.UpdateEntityProp(id, "rideId", 0)
        elseif kind == entities.MONSTER and entities.all[id].home ~= 0 and not place.isSinglePlayer then
            homes[id] = homes[id] or { kind = kind }
            beasts.enter(entities.all[id])
        end
    end)
    events.listen(events.ENTITY_REMOVED, grow)
    events.listen(events.DAMAGE, function(hitter, id) beasts.struck(id, hitter) end)
end

return world
