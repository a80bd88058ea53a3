-- What the server would answer to the hero of a player who plays alone.
local entities = require("entities")
local server = require("server")

server.handle("say", function(said)
    server.raise("Said", { eid = entities.heroId, name = entities.getHero().name, text = said.text })
    return {}
end)

-- Nobody else is there to see it.
server.handle("gesture", function() return {} end)

-- It stays where it stands.
server.handle("remember", function(request) return { deeds = request.deeds } end)
