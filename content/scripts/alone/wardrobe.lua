-- What the hero of a player who plays alone wears, and what he has ever worn, by the rows of "magical_list". Both stand among
-- the preferences.
local beings = require("beings")
local events = require("events")
local looks = require("looks")
local saved = require("saved")
local tables = require("tables")

local WORN, HAD = "worn_alone_", "had_alone_"

local wardrobe = {}
local worn, had = {}, {}

local function key(what) return what .. Kestrun.KxLuaHelper.GetConnectParam().rolename end

local function show() Kestrun.SceneHelper.GetHeroData().magicalList = worn end

local function has(list, item)
    for _, other in ipairs(list) do
        if other == item then return true end
    end
    return false
end

-- He can wear it, and never has.
function wardrobe.isNew(item) return looks.fits(item) and not has(worn, item) and not has(had, item) end

-- In place of what he wore there.
function wardrobe.putOn(item)
    if not looks.fits(item) then error(("nobody of this calling can wear row %s of \"magical_list\""):format(item), 2) end
    local place, left = tables.row("magical_list", item).showType, {}
    for _, other in ipairs(worn) do
        if tables.row("magical_list", other).showType ~= place then left[#left + 1] = other end
    end
    left[#left + 1] = item
    worn = left
    if not has(had, item) then had[#had + 1] = item end
    saved.set(key(WORN), worn)
    saved.set(key(HAD), had)
    show()
end

-- The client dresses him by chance.
events.listen(events.BEING_CAME, function(id)
    if id ~= beings.heroId then return end
    worn, had = saved.get(key(WORN)), saved.get(key(HAD))
    show()
end)

return wardrobe
