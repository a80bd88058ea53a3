-- How strong the hero of a player who plays alone is: by his level, and by what he wears.
local gear = require("gear")
local tables = require("tables")

return function(level)
    local row = tables.row("level_attribute", level)
    return {
        hpMax = row.base_hpMax + gear.getTotal("moreLife"), atk = row.base_atk + gear.getTotal("moreAttack"),
        def = row.base_def, sunder = row.base_sunder,
    }
end
