-- What the hero of a player who plays alone wears, by the rows of "magical_list". It stands among the preferences.
local beings = require("beings")
local cjson = require("cjson")
local events = require("events")
local tables = require("tables")

local KEPT = "worn_alone_"

local wardrobe = {}
local worn = {}

local function key() return KEPT .. Kestrun.KxLuaHelper.GetConnectParam().rolename end

local function show() Kestrun.SceneHelper.GetHeroData().magicalList = worn end

function wardrobe.fits(item)
    local row = tables.row("magical_list", item)
    return row ~= nil and (row.profession == 0 or row.profession == beings.hero().calling)
end

-- He can wear it, and doesn't yet.
function wardrobe.isNew(item)
    for _, other in ipairs(worn) do
        if other == item then return false end
    end
    return wardrobe.fits(item)
end

-- In place of what he wore there.
function wardrobe.putOn(item)
    local place, left = tables.row("magical_list", item).showType, {}
    for _, other in ipairs(worn) do
        if tables.row("magical_list", other).showType ~= place then left[#left + 1] = other end
    end
    left[#left + 1] = item
    worn = left
    Engine.Prefs.Set(key(), cjson.encode(worn))
    show()
end

-- The client dresses him by chance.
events.listen(events.BEING_CAME, function(id)
    if id ~= beings.heroId then return end
    local fine, known = pcall(cjson.decode, Engine.Prefs.GetText(key()))
    worn = fine and known or {}
    show()
end)

return wardrobe
