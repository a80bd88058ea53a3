-- What the player has set. A value counts at once, and again with every start.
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

-- What the client has changed by itself, by the names below, until the player chooses or comes elsewhere.
local changed = {}

-- The client lowers it while frames take too long.
events.listen(events.QUALITY, function(quality)
    changed.quality = quality
    showShadows(quality)
end)

local function tell(number)
    return function(value) Kestrun.KxLuaWrapper.UpdateSetting(number, value) end
end

-- "key" is the name among the preferences. The client reads what it looks after under the same ones.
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
    },
    players = { key = "role_info_screen_players", default = 15, apply = tell(PLAYERS) },
    showEffects = { key = "IsShowEffect", default = 1, apply = tell(SHOW_EFFECTS) },
    showPets = { key = "IsShowpet", default = 1, apply = tell(SHOW_PETS) },
    showNames = {
        key = "IsShowTittle",
        default = 1,
        apply = function(value)
            Kestrun.KxLuaWrapper.UpdateSetting(SHOW_NAMES, value)
            events.raise(events.NAMES, value)
        end,
    },
    lock = { key = "isSkillLock", default = 1, apply = tell(LOCK) },
}

local settings = {}

local function chosen(name) return Engine.Prefs.GetInt(rows[name].key, rows[name].default) end

-- What counts now.
function settings.get(name) return changed[name] or chosen(name) end

function settings.set(name, value)
    value = math.floor(value + 0.5)
    if value == settings.get(name) then return end
    Engine.Prefs.Set(rows[name].key, value)
    changed[name] = nil
    rows[name].apply(value)
end

-- Each scene has a sun of its own, and the client sets its frame rate when it starts.
function settings.apply()
    changed = {}
    for name, row in pairs(rows) do row.apply(chosen(name)) end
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
