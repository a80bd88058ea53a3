-- The horse of a player who plays alone: who lends it, and what makes him get off.
local beings = require("beings")
local data = require("data")
local server = require("server")
local tables = require("tables")
local wardrobe = require("alone.wardrobe")

local wrapper = Kestrun.KxLuaWrapper

-- Whoever has none, or isn't there, refuses.
server.answer("lendHorse", function(request)
    local lender = beings.all[request.eid]
    local horse = lender and lender.kind == beings.NPC and tables.row("npc", lender.row).lends or 0
    if horse == 0 then return nil end
    wardrobe.putOn(horse)
    return { retcode = 0 }
end)

server.answer("ride", function() return { retcode = 0 } end)

-- On horseback he stands or runs, and does nothing else.
data.listen(data.HERO, function(record)
    local own = beings.hero()
    if record.state and own and own.rideId == 1 and record.state ~= beings.STANDS and record.state ~= beings.RUNS then
        wrapper.UpdateEntityProp(own.id, "rideId", 0)
    end
end)
