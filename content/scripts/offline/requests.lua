-- Replies to requests that need no rules of their own in single-player mode.
local entities = require("entities")
local server = require("server")

server.handle("say", function(request)
    server.raise("Said", { eid = entities.heroId, name = entities.getHero().name, text = request.text })
    return {}
end)

-- There is nobody who could see a gesture.
server.handle("gesture", function() return {} end)

-- The module "achievements" keeps all of them among the preferences.
server.handle("remember", function(request) return { deeds = request.deeds } end)
