-- The banner stones of a player who plays alone. As the server's, they bless whoever touches them, and who has one of their blessings
-- gets the next.
local entities = require("entities")
local server = require("server")
local tables = require("tables")

local blessings = tables.list("blessings")

server.handle("touch", function()
    local buffs, given = Kestrun.SceneHelper.GetHeroData().buffData, math.random(0, #blessings - 1)
    for place = 0, #blessings - 1 do
        if buffs:IsHaveBuff(blessings[place], 0) then given = (place + 1) % #blessings end
    end
    Kestrun.KxLuaWrapper.RoleBuff(entities.heroId, blessings[given], true)
    return { retcode = 0 }
end)
