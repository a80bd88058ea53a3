-- What the player has set. A value counts at once, and again with every start. While frames take too long, the client lowers
-- some of them by itself, see "play.smoothness".
local events = require("events")
local routines = require("routines")
local sounds = require("sounds")
local texts = require("texts")

local LOW = 0
-- Seconds between two looks at whether all could be saved.
local LOOKS = 2
-- By these numbers the client knows what it looks after itself.
local QUALITY, PLAYERS, SHOW_EFFECTS, LOCK, SHOW_PETS, SHOW_NAMES = 5, 6, 10, 11, 13, 14

local function showShadows(quality)
    local sun = Engine.SceneObject.Find("sun")
    if sun then sun:GetComponent(Engine.Light).Shadows = quality > LOW end
end

events.listen(events.QUALITY_CHANGED, showShadows)

local function tell(number)
    return function(value) Kestrun.KxLuaWrapper.UpdateSetting(number, value) end
end

-- What the client shows at the moment, by the name of its question.
local function ask(question)
    return function()
        local governor = Kestrun.Game.PerformManager.Instance
        local answer = governor[question](governor)
        return answer == true and 1 or answer or 0
    end
end

local canShowEffects = ask("CanShowPlayerEffect")

-- "key" is the name among the preferences. The client reads what it looks after under the same ones. "now" tells what counts
-- of a setting that others change, too.
local rows = {
    music = { key = "music_volume", default = 60, apply = sounds.setMusicVolume },
    effects = { key = "effects_volume", default = 80, apply = sounds.setEffectsVolume },
    frames = { key = "frame_rate", default = 30, apply = function(value) Engine.Time.TargetRate = value end },
    quality = {
        key = "role_info_picture_quality",
        default = 1,
        apply = function(value)
            Kestrun.KxLuaWrapper.UpdateSetting(QUALITY, value)
            showShadows(value)
        end,
        now = ask("GetQuality"),
    },
    players = { key = "role_info_screen_players", default = 15, apply = tell(PLAYERS), now = ask("GetMaxPlayer") },
    showEffects = {
        key = "IsShowEffect",
        default = 1,
        apply = tell(SHOW_EFFECTS),
        now = function() return canShowEffects() == 1 and Kestrun.SceneHelper.CanShowEffect() and 1 or 0 end,
        -- While frames take long, the client draws none of them.
        isPartly = function() return canShowEffects() == 1 end,
    },
    showPets = { key = "IsShowpet", default = 1, apply = tell(SHOW_PETS), now = ask("CanShowPet") },
    showNames = {
        key = "IsShowTittle",
        default = 1,
        apply = function(value)
            Kestrun.KxLuaWrapper.UpdateSetting(SHOW_NAMES, value)
            events.raise(events.NAMES_CHANGED, value)
        end,
        now = ask("CanShowTittle"),
        -- While the client lowers that, only strangers lose theirs.
        isPartly = function() return true end,
    },
    lock = { key = "isSkillLock", default = 1, apply = tell(LOCK) },
    -- The window's own: the program remembers it, for the player also changes it without the game.
    fullScreen = {
        apply = function(value) Engine.Screen.FullScreen = value == 1 end,
        now = function() return Engine.Screen.FullScreen and 1 or 0 end,
    },
}

local settings = {}

-- Among the preferences, what the player himself has changed. The client also writes under the other names.
local function held(row) return row.key .. "_held" end

local function chosen(row) return row.key and Engine.Prefs.GetInt(row.key, row.default) or row.now() end

-- What counts at the moment of one that others change, too; nil for those that only the player does.
function settings.getCurrent(name)
    local row = rows[name]
    return row.now and row.now()
end

function settings.get(name)
    local row = rows[name]
    local isPartly = row.isPartly and row.isPartly() and settings.isLowered(name)
    return not isPartly and settings.getCurrent(name) or chosen(row)
end

function settings.set(name, value)
    value = math.floor(value + 0.5)
    if value == settings.get(name) then return end
    local row = rows[name]
    if row.key then
        Engine.Prefs.Set(row.key, value)
        Engine.Prefs.Set(held(row), value)
    end
    row.apply(value)
end

-- Whether the client shows less than the player has chosen.
function settings.isLowered(name)
    local row = rows[name]
    return row.key ~= nil and row.now ~= nil and row.now() < chosen(row)
end

-- What the player has changed stays as he wants it, however slow that is, and also the next time he plays.
function settings.keepChosen()
    for _, row in pairs(rows) do
        local value = row.key and row.now and Engine.Prefs.GetInt(held(row), row.now())
        if value and value ~= row.now() then
            Engine.Prefs.Set(row.key, value)
            row.apply(value)
        end
    end
end

-- Shows all that the player has chosen again. False when that is so already.
function settings.restoreAll()
    local isAny = false
    for name, row in pairs(rows) do
        if settings.isLowered(name) then
            isAny = true
            row.apply(chosen(row))
        end
    end
    return isAny
end

-- Each scene has a sun of its own, and the client sets its frame rate when it starts.
function settings.applyAll()
    for _, row in pairs(rows) do
        if row.key then row.apply(chosen(row)) end
    end
end

-- All that the player changes and gains is on the disk a moment later. Where that can't be, he hears of it once and plays on.
routines.start(function()
    local hasFailed = false
    while true do
        routines.wait(LOOKS)
        if Engine.Prefs.HasFailed and not hasFailed then events.raise(events.SHOW_MESSAGE, texts.notSaved) end
        hasFailed = Engine.Prefs.HasFailed
    end
end)

return settings
