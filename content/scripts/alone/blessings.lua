-- The banner stones of a player who plays alone. As the server's, they bless whoever touches them, in a way that he hasn't got.
local beings = require("beings")
local server = require("server")
local tables = require("tables")

local blessings = tables.list("blessings")

server.answer("touch", function()
    local buffs, others = Kestrun.SceneHelper.GetHeroData().buffData, {}
    for place = 0, #blessings - 1 do
        if not buffs:IsHaveBuff(blessings[place], 0) then others[#others + 1] = blessings[place] end
    end
    if #others > 0 then Kestrun.KxLuaWrapper.RoleBuff(beings.heroId, others[math.random(#others)], true) end
    return { retcode = 0 }
end)
