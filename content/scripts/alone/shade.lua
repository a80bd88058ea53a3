-- The hero of a player who plays alone, after a defeat: he lies there for a while, then walks as a shade until he gets up at
-- the shrine.
local beings = require("beings")
local events = require("events")
local routines = require("routines")
local server = require("server")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
local WAIT = tables.parameter("shadeWait")

events.listen(events.DEATH, function(id)
    if id ~= beings.heroId then return end
    routines.start(function()
        routines.wait(WAIT)
        local own = beings.hero()
        if not own or own.id ~= id or not own.isDead then return end
        wrapper.UpdateEntityProp(id, "isSoul", 1)
        -- Who has some life can walk.
        wrapper.UpdateEntityProp(id, "hp", 1)
    end)
end)

server.answer("getUp", require("shrine"))
