-- Handles the banner stones in single-player mode. Like those of the server, they give a random blessing. If the hero already has one of
-- them, it gets the next one instead.
local entities = require("entities")
local server = require("server")
local tables = require("tables")

-- The rows of the table "buff" for the blessings. The list begins with the index 0.
local BLESSINGS = tables.list("blessings")

server.handle("touch", function()
    local buffs, chosen = Kestrun.SceneHelper.GetHeroData().buffData, math.random(0, #BLESSINGS - 1)
    for index = 0, #BLESSINGS - 1 do
        if buffs:IsHaveBuff(BLESSINGS[index], 0) then chosen = (index + 1) % #BLESSINGS end
    end
    Kestrun.KxLuaWrapper.RoleBuff(entities.heroId, BLESSINGS[chosen], true)
    return { retcode = 0 }
end)
