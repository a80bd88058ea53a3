-- Who plays alone has no server: here are its part of the valley's rules.
require("alone.answers")
require("alone.horses")
require("alone.blessings")
local beasts = require("alone.beasts")
local beings = require("beings")
local events = require("events")
local experience = require("alone.experience")
local place = require("place")
local routines = require("routines")
local tables = require("tables")
local things = require("alone.things")

local wrapper = Kestrun.KxLuaWrapper
-- Lists of those who live somewhere, in the files of the places.
local KINDS = { monster = beings.MONSTER, npc = beings.NPC, plant = beings.PLANT, doodad = beings.DOODAD }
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
    local lists = place.inhabitants()
    for list, kind in pairs(KINDS) do
        for key, home in pairs(lists[list]) do
            if home.spawnOnStart then bring(kind, key) end
        end
    end
end

-- Another one comes after a while.
local function bury(id)
    local being, home, here = beings.all[id], homes[id], homes
    if not being or not home then return end
    if being.kind == beings.MONSTER then
        things.scatter(being)
        experience.gain(being)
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
    if not home or home.kind ~= beings.PLANT then return end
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
    events.listen(events.FALL, bury)
    events.listen(events.VICTORY, function(guardian)
        things.win(guardian)
        experience.gain(guardian)
    end)
    events.listen(events.PEACE, things.leave)
    events.listen(events.BEING_CAME, function(id)
        local kind = beings.all[id].kind
        if kind == beings.HERO or kind == beings.PLAYER then
            wrapper.UpdateEntityProp(id, "pkMode", PEACE)
            -- The client lets people come on their mounts.
            wrapper.UpdateEntityProp(id, "rideId", 0)
        elseif kind == beings.MONSTER and beings.all[id].home ~= 0 and not place.isAlone then
            homes[id] = homes[id] or { kind = kind }
            beasts.enter(beings.all[id])
        end
    end)
    events.listen(events.BEING_WENT, grow)
    events.listen(events.DAMAGE, function(hitter, id) beasts.struck(id, hitter) end)
end

return world
