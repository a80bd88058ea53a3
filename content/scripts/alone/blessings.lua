-- The banner stones of a player who plays alone. As the server's, they bless whoever touches them, each time in another way.
local beings = require("beings")
local server = require("server")
local tables = require("tables")

local blessings = tables.list("blessings")
local last

server.answer("touch", function()
    local others = {}
    for place = 0, #blessings - 1 do
        if blessings[place] ~= last then others[#others + 1] = blessings[place] end
    end
    last = others[math.random(#others)]
    Kestrun.KxLuaWrapper.RoleBuff(beings.heroId, last, true)
    return { retcode = 0 }
end)
