-- What the hero of a player who plays alone wears, what he has ever worn, and what he has won but not taken yet, by the rows of
-- "magical_list". All of it stands among the preferences.
local entities = require("entities")
local events = require("events")
local figures = require("offline.heroStats")
local outfits = require("outfits")
local savedLists = require("savedLists")
local server = require("server")
local tables = require("tables")

local WORN, HAD, WON = "worn_alone_", "had_alone_", "won_alone_"

local wardrobe = {}
local worn, had, won = {}, {}, {}

local function key(what) return what .. Kestrun.KxLuaHelper.GetConnectParam().rolename end

-- Everybody sees it, and he is as strong as it makes him.
local function show()
    local own = Kestrun.SceneHelper.GetHeroData()
    own.magicalList = worn
    own.scene:UpdateHeroExtraProp(figures(entities.getHero().level))
end

local function has(list, item)
    for _, other in ipairs(list) do
        if other == item then return true end
    end
    return false
end

-- He can wear it, never has, and needn't only fetch it.
function wardrobe.isNew(item)
    return outfits.canWear(item) and not has(worn, item) and not has(had, item) and not has(won, item)
end

-- What is new for him belongs to him from now on, wherever it lies. False for what passes.
function wardrobe.keep(item)
    if wardrobe.isNew(item) then
        won[#won + 1] = item
        savedLists.set(key(WON), won)
    end
    return has(won, item)
end

local function without(list, isLeft)
    local rest = {}
    for _, item in ipairs(list) do
        if not isLeft(item) then rest[#rest + 1] = item end
    end
    return rest
end

-- In place of what he wore there.
function wardrobe.putOn(item)
    if not outfits.canWear(item) then error(("nobody of this calling can wear row %s of \"magical_list\""):format(item), 2) end
    local place = tables.row("magical_list", item).showType
    worn = without(worn, function(other) return tables.row("magical_list", other).showType == place end)
    worn[#worn + 1] = item
    if not has(had, item) then had[#had + 1] = item end
    won = without(won, function(other) return other == item end)
    savedLists.set(key(WORN), worn)
    savedLists.set(key(HAD), had)
    savedLists.set(key(WON), won)
    show()
end

-- Without what an update has taken out of the game.
local function read(what)
    return without(savedLists.get(key(what)), function(item) return tables.row("magical_list", item) == nil end)
end

-- The client dresses him by chance. What he has left lying elsewhere he has with him now.
events.listen(events.ENTITY_ADDED, function(id)
    if id ~= entities.heroId then return end
    worn, had, won = read(WORN), read(HAD), read(WON)
    show()
    for _, item in ipairs(won) do
        wardrobe.putOn(item)
        server.raise("Got", { itemId = item, isLate = true })
    end
    -- He comes unhurt.
    Kestrun.KxLuaWrapper.UpdateEntityProp(id, "hp", figures(entities.getHero().level).hpMax)
end)

return wardrobe
