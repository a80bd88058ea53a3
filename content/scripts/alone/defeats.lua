-- How a hero who plays alone gets up again.
local beings = require("beings")
local place = require("place")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
local defeats = {}

function defeats.getUp()
    local shrine = tables.row("world", place.id) or tables.row("level", place.id)
    local x, y, z = shrine.revivePos[0][0], shrine.revivePos[0][1], shrine.revivePos[0][2]
    wrapper.RoleRevive(beings.heroId)
    wrapper.RolePosition(beings.heroId, x, y, z)
end

return defeats
