-- What the server would answer to the hero of a player who plays alone.
local beings = require("beings")
local place = require("place")
local server = require("server")

local wrapper = Kestrun.KxLuaWrapper

-- After a defeat, at the shrine.
server.answer("getUp", function()
    local shrine = Kestrun.ConfigHelper.GetMap(place.id).revivePos[0]
    wrapper.RoleRevive(beings.heroId)
    wrapper.RolePosition(beings.heroId, shrine[0], shrine[1], shrine[2])
    return {}
end)

server.answer("say", function(said)
    server.tell("Said", { name = beings.hero().name, text = said.text })
    return {}
end)
