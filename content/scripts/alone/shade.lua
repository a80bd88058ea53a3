-- The hero of a player who plays alone, after a defeat: he lies there for a while, then walks as a shade until he gets up at
-- the shrine.
local beings = require("beings")
local events = require("events")
local place = require("place")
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

server.answer("getUp", function()
    local shrine = Kestrun.ConfigHelper.GetMap(place.id).revivePos[0]
    wrapper.UpdateEntityProp(beings.heroId, "isSoul", 0)
    wrapper.RoleRevive(beings.heroId)
    wrapper.RolePosition(beings.heroId, shrine[0], shrine[1], shrine[2])
    return {}
end)
