-- Knows what heroes wear, and which portrait shows it. An item is the number of a row in the table "magical_list".
local entities = require("entities")
local events = require("events")
local routines = require("routines")
local server = require("server")
local tables = require("tables")

-- The files of hats and weapons that heroes win. The part of the name after the first word is also part of the portrait's name. The weapons
-- with which heroes begin are parts of their bodies instead.
local HAT_FILE, WEAPON_FILE = "^head(_.*)%.glb$", "^weapon(_.*)%.glb$"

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

-- Returns the part of a file name that matches a pattern, for the first item with such a model, or an empty text.
local function findSuffix(items, pattern)
    for _, item in ipairs(items) do
        local row = tables.row("magical_list", item)
        for _, model in ipairs(row and { row.model1, row.model2 } or {}) do
            local modelRow = tables.row("model", model)
            local suffix = modelRow and modelRow.modelPrefabName:match(pattern)
            if suffix then return suffix end
        end
    end
    return ""
end

-- Returns the suffix of the portrait of a hero that wears these items.
function outfits.getPortraitSuffix(items) return findSuffix(items, HAT_FILE) .. findSuffix(items, WEAPON_FILE) end

-- Returns the same for a player's hero in the scene.
function outfits.getEntitySuffix(id)
    local data = Kestrun.SceneHelper.GetEntityData(id)
    return data and outfits.getPortraitSuffix(outfits.toList(data.coreData.magicalList)) or ""
end

-- Returns whether the player's hero can wear an item: it must be made for the hero's calling, or for all.
function outfits.canWear(item)
    local row = tables.row("magical_list", item)
    return row ~= nil and (row.profession == 0 or row.profession == heroCalling)
end

-- Returns all items that the player's hero wears.
function outfits.getWornItems() return outfits.toList(Kestrun.SceneHelper.GetHeroData().coreData.magicalList) end

-- Returns whether the player's hero carries a weapon that it has won. Only the Old Cairn leaves weapons behind.
function outfits.hasTrophy() return findSuffix(outfits.getWornItems(), WEAPON_FILE) ~= "" end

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
-- The hero has got an item, and may have put it on.
server.listen("Got", increaseVersionSoon)

return outfits
