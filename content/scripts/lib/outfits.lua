-- Knows what heroes wear, and which model and portrait belong to it. An item is the number of a row in the table "magical_list".
local entities = require("entities")
local events = require("events")
local routines = require("routines")
local server = require("server")
local tables = require("tables")

-- The files of models and portraits have these suffixes if the hero wears an item with one of these model numbers. The suffix for the
-- hat comes first.
local HAT_SUFFIXES, WEAPON_SUFFIXES = { [14] = "_hat", [15] = "_hat", [16] = "_squire" }, { [11] = "_spear", [13] = "_bow" }

-- The version increases whenever the player's hero changes its clothes.
local outfits = { version = 0 }
-- The calling of the player's hero. It is still known while the hero is on its way to another scene.
local heroCalling

-- Copies one of the client's lists to a table. The client's lists begin with the index 0, and can be nil.
function outfits.toList(items)
    local list = {}
    for index = 0, items and #items - 1 or -1 do list[index + 1] = items[index] end
    return list
end

-- Returns the suffix for the first item that has one, or an empty text.
local function findSuffix(items, suffixes)
    for _, item in ipairs(items) do
        local row = tables.row("magical_list", item)
        local suffix = row and (suffixes[row.model1] or suffixes[row.model2])
        if suffix then return suffix end
    end
    return ""
end

-- Returns the suffix of the model and the portrait of a hero that wears these items.
function outfits.getModelSuffix(items) return findSuffix(items, HAT_SUFFIXES) .. findSuffix(items, WEAPON_SUFFIXES) end

-- Returns the same for a player's hero in the scene.
function outfits.getEntitySuffix(id)
    local data = Kestrun.SceneHelper.GetEntityData(id)
    return data and outfits.getModelSuffix(outfits.toList(data.coreData.magicalList)) or ""
end

-- Returns whether the player's hero can wear an item: it must be made for the hero's calling, or for all.
function outfits.canWear(item)
    local row = tables.row("magical_list", item)
    return row ~= nil and (row.profession == 0 or row.profession == heroCalling)
end

-- Returns all items that the player's hero wears.
function outfits.getWornItems() return outfits.toList(Kestrun.SceneHelper.GetHeroData().coreData.magicalList) end

-- Returns whether the player's hero carries a weapon that only the Old Cairn leaves behind.
function outfits.hasTrophy() return findSuffix(outfits.getWornItems(), WEAPON_SUFFIXES) ~= "" end

-- Increases the version in the next frame, when the client has changed the clothes.
local function increaseVersionSoon()
    routines.start(function()
        routines.wait()
        outfits.version = outfits.version + 1
    end)
end

events.listen(events.ENTITY_ADDED, function(id)
    if id ~= entities.heroId then return end
    heroCalling = entities.all[id].calling
    increaseVersionSoon()
end)
server.listen("Got", increaseVersionSoon)

return outfits
