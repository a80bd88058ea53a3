-- The horse of a player who plays alone: who lends it, and what makes him get off.
local beings = require("beings")
local data = require("data")
local server = require("server")
local tables = require("tables")
local wardrobe = require("alone.wardrobe")

local wrapper = Kestrun.KxLuaWrapper

-- The parameter "lends" with the number of somebody's row names his horse.
server.answer("lendHorse", function(request)
    wardrobe.putOn(math.tointeger(tables.parameter("lends" .. beings.all[request.eid].row)))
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
