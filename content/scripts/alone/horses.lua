-- The horse of a player who plays alone, and who lends it.
local beings = require("beings")
local server = require("server")
local tables = require("tables")
local wardrobe = require("alone.wardrobe")

-- Whoever has none, or isn't there, refuses.
server.answer("lendHorse", function(request)
    local lender = beings.all[request.eid]
    local horse = lender and lender.kind == beings.NPC and tables.row("npc", lender.row).lends or 0
    if horse == 0 then return nil end
    wardrobe.putOn(horse)
    return { retcode = 0 }
end)

server.answer("ride", function() return { retcode = 0 } end)
