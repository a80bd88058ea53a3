-- What a hero wears, for windows that show him.
local entities = require("entities")
local events = require("events")
local routines = require("routines")
local server = require("server")
local tables = require("tables")

-- How the files of models and portraits call what can be found, by its models, in the order of their names.
local HATS, WEAPONS = { [14] = "_hat", [15] = "_hat", [16] = "_squire" }, { [11] = "_spear", [13] = "_bow" }

-- The version changes with what the player's own hero wears.
local outfits = { version = 0 }
-- What he is, also while he is on his way elsewhere.
local calling

-- The client's lists count from 0, and may be missing.
function outfits.toList(items)
    local list = {}
    for place = 0, items and #items - 1 or -1 do list[place + 1] = items[place] end
    return list
end

local function find(list, kinds)
    for _, item in ipairs(list) do
        local row = tables.row("magical_list", item)
        local kind = row and (kinds[row.model1] or kinds[row.model2])
        if kind then return kind end
    end
    return ""
end

-- What to add to the name of a hero's model or portrait, by the rows of what he wears, and for somebody in the scene.
function outfits.getModelSuffix(worn) return find(worn, HATS) .. find(worn, WEAPONS) end
function outfits.getEntitySuffix(id)
    local data = Kestrun.SceneHelper.GetEntityData(id)
    return data and outfits.getModelSuffix(outfits.toList(data.coreData.magicalList)) or ""
end

-- Whether the player's own hero can wear something: it is made for his calling, or for all.
function outfits.canWear(item)
    local row = tables.row("magical_list", item)
    return row ~= nil and (row.profession == 0 or row.profession == calling)
end

-- What the player's own hero wears, by the rows of "magical_list".
function outfits.getWornItems() return outfits.toList(Kestrun.SceneHelper.GetHeroData().coreData.magicalList) end

-- Whether he carries what only the Old Cairn leaves behind.
function outfits.hasTrophy() return find(outfits.getWornItems(), WEAPONS) ~= "" end

-- He wears it when everybody has heard.
local function noticeSoon()
    routines.start(function()
        routines.wait()
        outfits.version = outfits.version + 1
    end)
end

events.listen(events.ENTITY_ADDED, function(id)
    if id ~= entities.heroId then return end
    calling = entities.all[id].calling
    noticeSoon()
end)
server.listen("Got", noticeSoon)

return outfits
