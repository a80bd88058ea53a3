-- Describes what clothes, weapons and horses add to a hero's strength. The values come from the table "magical_list", which the server
-- uses, too. In single-player mode the scripts also calculate with them.
local outfits = require("outfits")
local tables = require("tables")
local texts = require("texts")

-- The columns with values, in the order in which the player reads them.
local COLUMNS = { "moreAttack", "moreLife", "moreRecovery" }
-- How much faster a horse is than its rider, as a fraction.
local HORSE_SPEED = tables.parameter("mountAddSpped")

local gear = {
    -- The places on the body, as in the column "showType".
    HEAD = 10, HANDS = 11, BACK = 16, HORSE = 21,
}

-- Returns the row of an item, or nil if the content doesn't know it. That happens after an update has removed the item from the game.
local function getRow(item) return tables.row("magical_list", item) end

-- Returns the sum of a column for all that the hero wears.
function gear.getTotal(column)
    local sum = 0
    for _, item in ipairs(outfits.getWornItems()) do
        local row = getRow(item)
        if row then sum = sum + row[column] end
    end
    return sum
end

-- Returns the item that the hero wears at a place on the body, or nil.
function gear.findItem(bodyPlace)
    for _, item in ipairs(outfits.getWornItems()) do
        local row = getRow(item)
        if row and row.showType == bodyPlace then return item end
    end
end

-- Returns a text that says what an item adds, or how much more than another item. The text is empty if there is no difference, or if
-- the content doesn't know the item.
function gear.describeItem(item, otherItem)
    local row = getRow(item)
    if not row then return "" end
    if row.showType == gear.HORSE then return texts.gains.haste:format(math.floor(HORSE_SPEED * 100 + 0.5)) end
    local parts = {}
    for _, column in ipairs(COLUMNS) do
        local otherValue = otherItem and getRow(otherItem)[column] or 0
        local difference = row[column] - otherValue
        if difference ~= 0 then parts[#parts + 1] = texts.gains[column]:format(difference) end
    end
    return table.concat(parts, ", ")
end

-- Returns a text that says what the hero gains by wearing an item instead of the current one. The text is empty if the hero can't
-- wear it, or gains nothing.
function gear.describeGain(item)
    if not outfits.canWear(item) then return "" end
    local wornItem = gear.findItem(getRow(item).showType)
    local gain = gear.describeItem(item, wornItem)
    if not wornItem or gain == "" then return gain end
    return texts.comparedWithWorn:format(gain)
end

return gear
