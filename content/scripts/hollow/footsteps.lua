-- Whoever runs in the hollow is heard on stone.
local entities = require("entities")
local events = require("events")
local place = require("place")

local ON_STONE = "run_stone"
local PEOPLE = { [entities.HERO] = true, [entities.PLAYER] = true, [entities.DEPUTY] = true }

events.listen(events.ENTITY_ADDED, function(id)
    if place.id == place.HOLLOW and PEOPLE[entities.all[id].kind] then
        Kestrun.KxLuaWrapper.RoleMotion(id, entities.RUNNING, ON_STONE, "")
    end
end)
