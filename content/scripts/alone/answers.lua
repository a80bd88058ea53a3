-- What the server would answer to the hero of a player who plays alone.
local beings = require("beings")
local server = require("server")

server.answer("say", function(said)
    server.tell("Said", { eid = beings.heroId, name = beings.hero().name, text = said.text })
    return {}
end)

-- Nobody else is there to see it.
server.answer("gesture", function() return {} end)

-- It stays where it stands.
server.answer("remember", function(request) return { deeds = request.deeds } end)
