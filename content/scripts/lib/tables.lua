-- Reads the game's tables. For example, tables.row("monster", 21).speed is the speed of a monster. Lists in a row begin with the index 0.
-- Rows are shared with the client, so scripts must not change them.
local helper = Kestrun.ConfigHelper

local tables = {
    -- Returns a row by the name of the table and the row's ID, or nil.
    row = helper.GetConfig,
}

-- Returns all rows of a table, in any order.
function tables.rows(name)
    local records, rows = helper.GetConfigs(name), {}
    for index = 0, records.Count - 1 do rows[index + 1] = records[index] end
    return rows
end

-- Returns a parameter of the game that is a number.
function tables.parameter(name) return helper.GetParamConfig():GetFloat(name) end

-- Returns a parameter of the game that is a list of integers.
function tables.list(name) return helper.GetParamConfig():GetInts(name) end

return tables
