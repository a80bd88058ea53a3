-- The player's settings. A new value has an effect immediately, and is used again after the next start. If the game is too slow, the
-- client reduces some settings by itself, see the module "play.performance".
local events = require("events")
local routines = require("routines")
local sounds = require("sounds")
local texts = require("texts")

local LOW_QUALITY = 0
-- Seconds between two checks whether all preferences could be saved.
local SAVE_CHECK_INTERVAL = 2
-- The client's numbers for settings.
local QUALITY, PLAYERS, SHOW_EFFECTS, LOCK, SHOW_PETS, SHOW_NAMES = 5, 6, 10, 11, 13, 14

local function updateShadows(quality)
    local sun = Engine.SceneObject.Find("sun")
    if sun then sun:GetComponent(Engine.Light).Shadows = quality > LOW_QUALITY end
end

events.listen(events.QUALITY_CHANGED, updateShadows)

-- Returns a function that sets a setting of the client.
local function clientSetter(number)
    return function(value) Kestrun.KxLuaWrapper.UpdateSetting(number, value) end
end

-- Returns a function that returns what the client uses at the moment, as a number. The argument is a method of its PerformManager.
local function clientGetter(method)
    return function()
        local manager = Kestrun.Game.PerformManager.Instance
        local value = manager[method](manager)
        if value == true then return 1 end
        return value or 0
    end
end

local canShowPlayerEffects = clientGetter("CanShowPlayerEffect")

-- All settings by name. Each has some of these fields:
--   key           the preference that stores it. The client reads some of these itself
--   default       the value until the player changes it
--   apply         a function that makes a value take effect
--   getCurrent    a function that returns the value that is in effect, for settings that the client or the player can change elsewhere
--   isPartly      a function that returns whether a reduced setting still has a part of its effect. Then windows show what the player has
--                 chosen, and not the reduced value
local definitions = {
    music = { key = "music_volume", default = 60, apply = sounds.setMusicVolume },
    effects = { key = "effects_volume", default = 80, apply = sounds.setEffectsVolume },
    frames = { key = "frame_rate", default = 30, apply = function(value) Engine.Time.TargetRate = value end },
    quality = {
        key = "role_info_picture_quality",
        default = 1,
        apply = function(value)
            Kestrun.KxLuaWrapper.UpdateSetting(QUALITY, value)
            updateShadows(value)
        end,
        getCurrent = clientGetter("GetQuality"),
    },
    players = {
        key = "role_info_screen_players",
        default = 15,
        apply = clientSetter(PLAYERS),
        getCurrent = clientGetter("GetMaxPlayer"),
    },
    showEffects = {
        key = "IsShowEffect",
        default = 1,
        apply = clientSetter(SHOW_EFFECTS),
        getCurrent = function()
            return canShowPlayerEffects() == 1 and Kestrun.SceneHelper.CanShowEffect() and 1 or 0
        end,
        -- While the game is slow, the client hides these effects for a moment, although they are switched on.
        isPartly = function() return canShowPlayerEffects() == 1 end,
    },
    showPets = { key = "IsShowpet", default = 1, apply = clientSetter(SHOW_PETS), getCurrent = clientGetter("CanShowPet") },
    showNames = {
        key = "IsShowTittle",
        default = 1,
        apply = function(value)
            Kestrun.KxLuaWrapper.UpdateSetting(SHOW_NAMES, value)
            events.raise(events.NAMES_CHANGED, value)
        end,
        getCurrent = clientGetter("CanShowTittle"),
        -- While the client reduces this setting, only the names of strangers are hidden.
        isPartly = function() return true end,
    },
    -- Whether the hero turns to its foe by itself when it uses a skill. Otherwise the player aims.
    lock = { key = "isSkillLock", default = 1, apply = clientSetter(LOCK) },
    -- The program itself stores this one, because the player can also change it by key.
    fullScreen = {
        apply = function(value) Engine.Screen.FullScreen = value == 1 end,
        getCurrent = function() return Engine.Screen.FullScreen and 1 or 0 end,
    },
}

local settings = {}

-- Each setting has up to three values: the one in effect ("getCurrent"), the one in its preference ("getChosen"), and the last one that the
-- player has set. The last two can differ, because the client also writes to the preferences. This is the preference for the third one.
local function getPlayerKey(definition) return definition.key .. "_held" end

local function getChosen(definition)
    return definition.key and Engine.Prefs.GetInt(definition.key, definition.default) or definition.getCurrent()
end

-- Returns the value that is in effect, or nil if only the player can change the setting.
function settings.getCurrent(name)
    local definition = definitions[name]
    return definition.getCurrent and definition.getCurrent()
end

-- Returns the value to show in a window. Usually this is the value in effect.
function settings.get(name)
    local definition = definitions[name]
    local isPartlyActive = definition.isPartly and definition.isPartly() and settings.isLowered(name)
    if isPartlyActive then return getChosen(definition) end
    return settings.getCurrent(name) or getChosen(definition)
end

function settings.set(name, value)
    value = math.floor(value + 0.5)
    if value == settings.get(name) then return end
    local definition = definitions[name]
    if definition.key then
        Engine.Prefs.Set(definition.key, value)
        Engine.Prefs.Set(getPlayerKey(definition), value)
    end
    definition.apply(value)
end

-- Returns whether the client has reduced a setting.
function settings.isLowered(name)
    local definition = definitions[name]
    return definition.key ~= nil and definition.getCurrent ~= nil and definition.getCurrent() < getChosen(definition)
end

-- Restores the settings that the player has changed, after the client has reduced some. They stay like this even if the game is slow.
function settings.keepChosen()
    for _, definition in pairs(definitions) do
        if definition.key and definition.getCurrent then
            local value = Engine.Prefs.GetInt(getPlayerKey(definition), definition.getCurrent())
            if value ~= definition.getCurrent() then
                Engine.Prefs.Set(definition.key, value)
                definition.apply(value)
            end
        end
    end
end

-- Restores all settings that the client has reduced. Returns false if there are none.
function settings.restoreAll()
    local hasChanged = false
    for name, definition in pairs(definitions) do
        if settings.isLowered(name) then
            hasChanged = true
            definition.apply(getChosen(definition))
        end
    end
    return hasChanged
end

-- Applies all settings. This is necessary in each scene, because each has its own sun, and after the client has set its frame rate.
function settings.applyAll()
    for _, definition in pairs(definitions) do
        if definition.key then definition.apply(getChosen(definition)) end
    end
end

-- Tells the player once if the preferences can't be saved. These also contain the progress of the single-player mode.
routines.start(function()
    local hadFailed = false
    while true do
        routines.wait(SAVE_CHECK_INTERVAL)
        if Engine.Prefs.HasFailed and not hadFailed then events.raise(events.SHOW_MESSAGE, texts.notSaved) end
        hadFailed = Engine.Prefs.HasFailed
    end
end)

return settings
