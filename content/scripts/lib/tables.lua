-- The game's tables: tables.row("monster", 21).speed. Lists in their rows count from 0, and rows may not be changed.
local helper = Kestrun.ConfigHelper

local tables = { row = helper.GetConfig }

-- All rows of one, in any order.
function tables.rows(name)
    local records, rows = helper.GetConfigs(name), {}
    for i = 0, records.Count - 1 do rows[i + 1] = records[i] end
    return rows
end

-- A parameter that is a number.
function tables.parameter(name) return helper.GetParamConfig():GetFloat(name) end

-- One that is a list of numbers.
function tables.list(name) return helper.GetParamConfig():GetInts(name) end

return tables
