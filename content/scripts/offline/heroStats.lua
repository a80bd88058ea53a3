-- Calculates how strong the hero is in single-player mode. This depends on its level and on what it wears.
local gear = require("gear")
local tables = require("tables")

local heroStats = {}

-- Returns the hero's properties at a level, by the names that the client uses.
function heroStats.get(level)
    local row = tables.row("level_attribute", level)
    return {
        hpMax = row.base_hpMax + gear.getTotal("moreLife"),
        atk = row.base_atk + gear.getTotal("moreAttack"),
        def = row.base_def,
        sunder = row.base_sunder,
    }
end

return heroStats
