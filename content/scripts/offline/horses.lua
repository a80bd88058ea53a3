-- The horse of a player who plays alone, and who lends it.
local entities = require("entities")
local server = require("server")
local tables = require("tables")
local wardrobe = require("offline.wardrobe")

-- Whoever has none, or isn't there, refuses.
server.handle("lendHorse", function(request)
    local lender = entities.all[request.eid]
    local horse = lender and lender.kind == entities.NPC and tables.row("npc", lender.row).lends or 0
    if horse == 0 then return nil end
    wardrobe.putOn(horse)
    return { retcode = 0 }
end)

server.handle("ride", function() return { retcode = 0 } end)
