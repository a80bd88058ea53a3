-- The hero after a defeat: he lies there for a while, then walks as a shade until he gets up at the shrine. The server sees to that
-- where it knows how he is.
local entities = require("entities")
local events = require("events")
local place = require("place")
local routines = require("routines")
local server = require("server")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
local WAIT = tables.parameter("shadeWait")
local defeats = 0

events.listen(events.ENTITY_DEFEATED, function(id)
    if id ~= entities.heroId or not place.isClientControlled() then return end
    defeats = defeats + 1
    local number, fallen = defeats, entities.getHero()
    routines.start(function()
        routines.wait(WAIT)
        -- He may have gone elsewhere meanwhile, or fallen again.
        local own = entities.getHero()
        if number ~= defeats or own ~= fallen or not own.isDead then return end
        wrapper.UpdateEntityProp(id, "isSoul", 1)
        -- Who has some life can walk.
        wrapper.UpdateEntityProp(id, "hp", 1)
    end)
end)

events.listen(events.SCENE_OPENED, function() server.handle("getUp", place.isClientControlled() and require("respawn") or nil) end)
