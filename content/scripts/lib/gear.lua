-- What clothes, weapons and horses are good for: for the rules of who plays alone, and in the player's words. All figures come from the
-- table "magical_list", which the server reads, too.
local outfits = require("outfits")
local tables = require("tables")
local texts = require("texts")

-- Its columns, in the order in which the player reads of them, with the parameter that says how much faster a horse is.
local COLUMNS, HASTE = { "moreAttack", "moreLife", "moreRecovery" }, tables.parameter("mountAddSpped")
local PERCENT = 100

local gear = {
    -- Where something is worn, by its column "showType".
    HEAD = 10, HANDS = 11, BACK = 16, HORSE = 21,
}

-- What all that the hero wears adds, by the name of a column.
function gear.getTotal(column)
    local sum = 0
    for _, item in ipairs(outfits.getWornItems()) do sum = sum + tables.row("magical_list", item)[column] end
    return sum
end

-- What he wears at a place; nil for nothing.
function gear.findItem(place)
    for _, item in ipairs(outfits.getWornItems()) do
        if tables.row("magical_list", item).showType == place then return item end
    end
end

-- In words, what something adds, or how much more than another thing; empty for nothing.
function gear.describeItem(item, other)
    local row, words = tables.row("magical_list", item), {}
    if row.showType == gear.HORSE then return texts.gains.haste:format(math.floor(HASTE * PERCENT + 0.5)) end
    for _, column in ipairs(COLUMNS) do
        local more = row[column] - (other and tables.row("magical_list", other)[column] or 0)
        if more ~= 0 then words[#words + 1] = texts.gains[column]:format(more) end
    end
    return table.concat(words, ", ")
end

-- What the hero gains by something in place of what he wears there now; empty for what he can't wear.
function gear.describeGain(item)
    return outfits.canWear(item) and gear.describeItem(item, gear.findItem(tables.row("magical_list", item).showType)) or ""
end

return gear
