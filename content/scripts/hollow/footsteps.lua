-- Gives people in the hollow a running motion that sounds like steps on stone.
local entities = require("entities")
local events = require("events")
local place = require("place")

local MOTION = "run_stone"
local IS_PERSON = { [entities.HERO] = true, [entities.PLAYER] = true, [entities.DEPUTY] = true }

events.listen(events.ENTITY_ADDED, function(id)
    if place.id ~= place.HOLLOW or not IS_PERSON[entities.all[id].kind] then return end
    Kestrun.KxLuaWrapper.RoleMotion(id, entities.RUNNING, MOTION, "")
end)
