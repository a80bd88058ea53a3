-- The hero of a player who plays alone, after a defeat: he lies there for a while, then walks as a shade until he gets up at
-- the shrine.
local beings = require("beings")
local events = require("events")
local routines = require("routines")
local server = require("server")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
local WAIT = tables.parameter("shadeWait")
local defeats = 0

events.listen(events.FALL, function(id)
    if id ~= beings.heroId then return end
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

server.answer("getUp", require("shrine"))
