-- The player's heroes. The server knows them; those of a player who plays alone stand among the preferences.
local events = require("events")
local levels = require("levels")
local outfits = require("outfits")
local savedLists = require("savedLists")

local ALONE = "heroes_alone"
-- And with the name of one of them, what he has gained by defeating beasts, and what he wears.
local EXPERIENCE, WORN = "experience_alone_", "worn_alone_"
-- The client looks there for the level of a player who plays alone.
local LEVEL = "level"
-- With an account, which who plays alone has none of: the name of the hero who was in the game last.
local LAST = "last_hero_"
-- Under these the client keeps where a player who plays alone was last.
local SCENE, PLACE = "sceneID_single", "scenePos_single"

local prefs = Engine.Prefs
local wrapper = Kestrun.KxLuaWrapper
local heroes = {}

-- In the order in which they were made, each with name, prof, level, and what he wears by the rows of "magical_list".
function heroes.getAll()
    local all = {}
    if not Kestrun.GlobalConstant.IS_NETWORK then
        for place, hero in ipairs(savedLists.get(ALONE)) do
            local level = levels.getLevel(prefs.GetInt(EXPERIENCE .. hero.name))
            all[place] = { name = hero.name, prof = hero.prof, level = level, worn = savedLists.get(WORN .. hero.name) }
        end
        return all
    end
    for place = 0, wrapper.GetPlayerBriefsCount() - 1 do
        local hero = wrapper.GetPlayerBrief(place)
        all[place + 1] = { name = hero.name, prof = hero.prof, level = hero.level, worn = outfits.toList(hero.magicalList) }
    end
    return all
end

local function find(all, name)
    for _, hero in ipairs(all) do
        if hero.name == name then return hero end
    end
end

function heroes.exists(name) return find(heroes.getAll(), name) ~= nil end

local function connection() return Kestrun.KxLuaHelper.GetConnectParam() end

local function lastKey() return LAST .. (Kestrun.GlobalConstant.IS_NETWORK and connection().user or "") end

-- The one of them with whom the player was in the game last. Nobody knows that of those from elsewhere: then it's the newest one.
function heroes.findLastPlayed(all) return find(all, prefs.GetText(lastKey())) or all[#all] end

local function remember(name) prefs.Set(lastKey(), name) end

-- By now nobody has refused him.
events.listen(events.SCENE_OPENED, function() remember(connection().rolename) end)

-- The client knows one place: that of who played last. Each of the others has his own with him, and gets it back here. A new one
-- has none, and begins where everybody does.
local function change(last, own)
    if last then last.scene, last.place = prefs.GetInt(SCENE), prefs.GetText(PLACE) end
    local scene = math.tointeger(own.scene) or 0
    if scene > 0 then prefs.Set(SCENE, scene) else prefs.Remove(SCENE) end
    prefs.Set(PLACE, own.place or "")
end

-- He goes into the valley. A server makes a new one by itself, and knows where everybody was.
function heroes.select(name, prof)
    if Kestrun.GlobalConstant.IS_NETWORK then return end
    local all = savedLists.get(ALONE)
    local own = find(all, name)
    if not own then
        own = { name = name, prof = prof }
        all[#all + 1] = own
    end
    local last = find(all, prefs.GetText(lastKey()))
    if own ~= last then change(last, own) end
    savedLists.set(ALONE, all)
    remember(name)
    Kestrun.ConfigHelper.GetParamConfig():SetValue(LEVEL, tostring(levels.getLevel(prefs.GetInt(EXPERIENCE .. name))))
end

local function key() return EXPERIENCE .. connection().rolename end

-- That of the one who plays, while he does so alone.
function heroes.getExperience() return prefs.GetInt(key()) end
function heroes.setExperience(experience) prefs.Set(key(), experience) end

return heroes
