-- Stores the hero's clothes, weapons and horse in single-player mode. An item is the number of a row in the table "magical_list".
-- Everything is among the preferences, by the name of the hero. An update can remove an item from the game. The hero then goes without the
-- item, but the preferences keep it, because a later update can bring it back.
local entities = require("entities")
local events = require("events")
local heroStats = require("offline.heroStats")
local outfits = require("outfits")
local savedLists = require("savedLists")
local server = require("server")
local tables = require("tables")

-- The preferences begin with these texts.
local WORN_KEY, OWNED_KEY, RESERVED_KEY = "worn_alone_", "had_alone_", "won_alone_"

local wardrobe = {}
-- What the hero wears, everything that it has ever worn, and what belongs to it but still lies somewhere.
local worn, owned, reserved = {}, {}, {}

-- Returns the place on the body for an item, as in the column "showType", or nil if the content doesn't know the item.
local function getBodyPlace(item)
    local row = tables.row("magical_list", item)
    return row and row.showType
end

-- Returns a copy of a list without the items for which a condition is true.
local function removeIf(list, condition)
    local remaining = {}
    for _, item in ipairs(list) do
        if not condition(item) then remaining[#remaining + 1] = item end
    end
    return remaining
end

local function isUnknown(item) return getBodyPlace(item) == nil end

local function getKey(prefix) return prefix .. Kestrun.KxLuaHelper.GetConnectParam().rolename end

-- Passes the items to the client, which shows them and makes the hero stronger.
local function updateHero()
    local heroData = Kestrun.SceneHelper.GetHeroData()
    heroData.magicalList = removeIf(worn, isUnknown)
    heroData.scene:UpdateHeroExtraProp(heroStats.get(entities.getHero().level))
end

local function contains(list, item)
    for _, other in ipairs(list) do
        if other == item then return true end
    end
    return false
end

-- Returns whether the hero can wear an item that it has never had.
function wardrobe.isNew(item)
    return outfits.canWear(item) and not contains(worn, item) and not contains(owned, item) and not contains(reserved, item)
end

-- Gives a new item to the hero before the hero takes it. Returns false if the item isn't for the hero to keep.
function wardrobe.reserve(item)
    if wardrobe.isNew(item) then
        reserved[#reserved + 1] = item
        savedLists.set(getKey(RESERVED_KEY), reserved)
    end
    return contains(reserved, item)
end

-- Adds an item to those that the hero wears. It replaces the one at the same place on the body.
local function addWorn(item)
    local bodyPlace = getBodyPlace(item)
    if bodyPlace then worn = removeIf(worn, function(other) return getBodyPlace(other) == bodyPlace end) end
    worn[#worn + 1] = item
end

-- Lets the hero wear an item. It replaces the one at the same place on the body.
function wardrobe.putOn(item)
    if not outfits.canWear(item) then
        error(("nobody of this calling can wear row %s of \"magical_list\""):format(item), 2)
    end
    addWorn(item)
    if not contains(owned, item) then owned[#owned + 1] = item end
    reserved = removeIf(reserved, function(other) return other == item end)
    savedLists.set(getKey(WORN_KEY), worn)
    savedLists.set(getKey(OWNED_KEY), owned)
    savedLists.set(getKey(RESERVED_KEY), reserved)
    updateHero()
end

-- Reads what the hero wears. While an item was unknown, the hero may have put on another one at the same place on the body. The newer one
-- stays on. The window with the heroes reads the list, too, so the older one is removed there.
local function readWorn()
    local saved = savedLists.get(getKey(WORN_KEY))
    worn = {}
    for _, item in ipairs(saved) do addWorn(item) end
    if #worn < #saved then savedLists.set(getKey(WORN_KEY), worn) end
end

-- Dresses the hero when it enters a scene, because the client gives it random clothes. The hero also gets the items that it has left
-- behind.
events.listen(events.ENTITY_ADDED, function(id)
    if id ~= entities.heroId then return end
    readWorn()
    owned, reserved = savedLists.get(getKey(OWNED_KEY)), savedLists.get(getKey(RESERVED_KEY))
    updateHero()
    for _, item in ipairs(removeIf(reserved, isUnknown)) do
        wardrobe.putOn(item)
        server.raise("Got", { itemId = item, isLate = true })
    end
    -- The hero begins with full health.
    Kestrun.KxLuaWrapper.UpdateEntityProp(id, "hp", heroStats.get(entities.getHero().level).hpMax)
end)

return wardrobe
