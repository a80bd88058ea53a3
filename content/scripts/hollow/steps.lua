-- Whoever runs in the hollow is heard on stone.
local beings = require("beings")
local events = require("events")
local place = require("place")

local ON_STONE = "run_stone"
local PEOPLE = { [beings.HERO] = true, [beings.PLAYER] = true, [beings.DEPUTY] = true }

events.listen(events.BEING_CAME, function(id)
    if place.id == place.HOLLOW and PEOPLE[beings.all[id].kind] then Kestrun.KxLuaWrapper.RoleMotion(id, beings.RUNS, ON_STONE, "") end
end)
