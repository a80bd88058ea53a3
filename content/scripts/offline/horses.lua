-- Lends the hero a horse in single-player mode, and lets it ride.
local entities = require("entities")
local server = require("server")
local tables = require("tables")
local wardrobe = require("offline.wardrobe")

server.handle("lendHorse", function(request)
    local lender = entities.all[request.eid]
    local horse = lender and lender.kind == entities.NPC and tables.row("npc", lender.row).lends or 0
    -- Without a reply the request is refused. The entity isn't there, or has no horse.
    if horse == 0 then return nil end
    wardrobe.putOn(horse)
    return { retcode = 0 }
end)

server.handle("ride", function() return { retcode = 0 } end)
