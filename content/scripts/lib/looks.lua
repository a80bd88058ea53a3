-- What a hero wears, for windows that show him: by his name, so that one sees it also before he comes into the valley.
local beings = require("beings")
local events = require("events")
local routines = require("routines")
local server = require("server")

local WORN = "looks_"
-- How the files of models and portraits call what can be found, by the rows of "magical_list", in the order of their names.
local HATS, WEAPONS = { [1] = "_hat", [6] = "_hat", [7] = "_squire" }, { [2] = "_spear", [5] = "_bow" }

-- The version changes with what the player's own hero wears.
local looks = { version = 0 }

local function find(list, kinds)
    for place = 0, list and #list - 1 or -1 do
        if kinds[list[place]] then return kinds[list[place]] end
    end
    return ""
end

-- What to add to a portrait's name.
function looks.hat(id)
    local data = Kestrun.SceneHelper.GetEntityData(id)
    return data and find(data.coreData.magicalList, HATS) or ""
end

-- What to add to the name of a hero's model, as he was seen last.
function looks.of(name) return Engine.Prefs.GetText(WORN .. name) end

-- Whether the player's own hero carries what only the Old Cairn leaves behind.
function looks.hasTrophy() return find(Kestrun.SceneHelper.GetHeroData().coreData.magicalList, WEAPONS) ~= "" end

local function remember()
    local own = beings.hero()
    if not own then return end
    local worn = Kestrun.SceneHelper.GetHeroData().coreData.magicalList
    Engine.Prefs.Set(WORN .. own.name, find(worn, HATS) .. find(worn, WEAPONS))
    looks.version = looks.version + 1
end

-- He wears it when everybody has heard.
local function rememberSoon()
    routines.start(function()
        routines.wait()
        remember()
    end)
end

events.listen(events.BEING_CAME, function(id)
    if id == beings.heroId then rememberSoon() end
end)
server.listen("Got", rememberSoon)

return looks
