-- The hero after a defeat: he lies there for a while, then walks as a shade until he gets up at the shrine. The server sees to that
-- where it knows how he is.
local beings = require("beings")
local events = require("events")
local place = require("place")
local routines = require("routines")
local server = require("server")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
local WAIT = tables.parameter("shadeWait")
local defeats = 0

events.listen(events.FALL, function(id)
    if id ~= beings.heroId or not place.isOurs() then return end
    defeats = defeats + 1
    local number, fallen = defeats, beings.hero()
    routines.start(function()
        routines.wait(WAIT)
        -- He may have gone elsewhere meanwhile, or fallen again.
        local own = beings.hero()
        if number ~= defeats or own ~= fallen or not own.isDead then return end
        wrapper.UpdateEntityProp(id, "isSoul", 1)
        -- Who has some life can walk.
        wrapper.UpdateEntityProp(id, "hp", 1)
    end)
end)

events.listen(events.SCENE_OPENED, function() server.answer("getUp", place.isOurs() and require("shrine") or nil) end)
