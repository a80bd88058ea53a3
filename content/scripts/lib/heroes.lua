-- Lists the player's heroes, and remembers which one played last. In single-player mode they are stored among the preferences.
-- Otherwise the server knows them.
local events = require("events")
local levels = require("levels")
local outfits = require("outfits")
local savedLists = require("savedLists")

-- The keys of preferences. Those that end with "_" are followed by the name of a hero, or of an account.
local OFFLINE_HEROES = "heroes_alone"
local EXPERIENCE, WORN_ITEMS = "experience_alone_", "worn_alone_"
local LAST_HERO = "last_hero_"
-- The client stores the last position of the single-player mode here.
local SCENE, POSITION = "sceneID_single", "scenePos_single"
-- The client's parameter for the level of the hero in single-player mode.
local LEVEL_PARAMETER = "level"

local prefs = Engine.Prefs
local wrapper = Kestrun.KxLuaWrapper
local heroes = {}

local function getOfflineHeroes()
    local all = {}
    for index, hero in ipairs(savedLists.get(OFFLINE_HEROES)) do
        local level = levels.getLevel(prefs.GetInt(EXPERIENCE .. hero.name))
        all[index] = { name = hero.name, prof = hero.prof, level = level, worn = savedLists.get(WORN_ITEMS .. hero.name) }
    end
    return all
end

-- Returns all heroes, the oldest one first. Each has a name, the number of its calling ("prof"), its level, and what it wears
-- ("worn"), as rows of the table "magical_list".
function heroes.getAll()
    if not Kestrun.GlobalConstant.IS_NETWORK then return getOfflineHeroes() end
    local all = {}
    for index = 0, wrapper.GetPlayerBriefsCount() - 1 do
        local hero = wrapper.GetPlayerBrief(index)
        all[index + 1] = { name = hero.name, prof = hero.prof, level = hero.level, worn = outfits.toList(hero.magicalList) }
    end
    return all
end

local function findByName(all, name)
    for _, hero in ipairs(all) do
        if hero.name == name then return hero end
    end
end

function heroes.exists(name) return findByName(heroes.getAll(), name) ~= nil end

local function getConnection() return Kestrun.KxLuaHelper.GetConnectParam() end

-- There is no account in single-player mode.
local function getLastHeroKey()
    return LAST_HERO .. (Kestrun.GlobalConstant.IS_NETWORK and getConnection().user or "")
end

-- Returns the hero from a list that played last on this device. If none of them has, this is the newest one.
function heroes.findLastPlayed(all) return findByName(all, prefs.GetText(getLastHeroKey())) or all[#all] end

local function rememberAsLast(name) prefs.Set(getLastHeroKey(), name) end

-- The hero has been accepted by the server as soon as the scene opens.
events.listen(events.SCENE_OPENED, function() rememberAsLast(getConnection().rolename) end)

-- Moves the client's only stored position to the last hero, and stores that of the next hero in its place. A new hero has no position,
-- so it begins at the start.
local function switchPosition(lastHero, nextHero)
    if lastHero then lastHero.scene, lastHero.place = prefs.GetInt(SCENE), prefs.GetText(POSITION) end
    local scene = math.tointeger(nextHero.scene) or 0
    if scene > 0 then prefs.Set(SCENE, scene) else prefs.Remove(SCENE) end
    prefs.Set(POSITION, nextHero.place or "")
end

-- Prepares the game for a hero in single-player mode, and creates the hero if the name is new. Otherwise the server does all of this.
function heroes.select(name, prof)
    if Kestrun.GlobalConstant.IS_NETWORK then return end
    local all = savedLists.get(OFFLINE_HEROES)
    local hero = findByName(all, name)
    if not hero then
        hero = { name = name, prof = prof }
        all[#all + 1] = hero
    end
    local lastHero = findByName(all, prefs.GetText(getLastHeroKey()))
    if hero ~= lastHero then switchPosition(lastHero, hero) end
    savedLists.set(OFFLINE_HEROES, all)
    rememberAsLast(name)
    local level = levels.getLevel(prefs.GetInt(EXPERIENCE .. name))
    Kestrun.ConfigHelper.GetParamConfig():SetValue(LEVEL_PARAMETER, tostring(level))
end

local function getExperienceKey() return EXPERIENCE .. getConnection().rolename end

-- The experience of the current hero. Only for single-player mode.
function heroes.getExperience() return prefs.GetInt(getExperienceKey()) end
function heroes.setExperience(experience) prefs.Set(getExperienceKey(), experience) end

return heroes
