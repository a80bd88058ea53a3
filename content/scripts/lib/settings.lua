-- What the player has set. A value counts at once, and again with every start.
local events = require("events")
local sounds = require("sounds")
local texts = require("texts")

local LOW = 0
-- By this number the client knows the quality of the picture.
local QUALITY = 5

local function showShadows(quality)
    local sun = Engine.SceneObject.Find("sun")
    if sun then sun:GetComponent(Engine.Light).Shadows = quality > LOW end
end

-- The client lowers it while frames take too long.
events.listen(events.QUALITY, showShadows)

-- "key" is the name among the preferences; those that begin with "role_info_" are also read by the client itself.
local rows = {
    music = { key = "music_volume", default = 60, apply = function(value) sounds.setMusicVolume(value / 100) end },
    effects = { key = "effects_volume", default = 80, apply = function(value) sounds.setEffectsVolume(value / 100) end },
    frames = { key = "frame_rate", default = 30, apply = function(value) Engine.Time.TargetRate = value end },
    quality = {
        key = "role_info_picture_quality",
        default = 1,
        apply = function(value)
            Kestrun.KxLuaWrapper.UpdateSetting(QUALITY, value)
            showShadows(value)
        end,
    },
}

local settings = {}

function settings.get(name)
    return Engine.Prefs.GetInt(rows[name].key, rows[name].default)
end

function settings.set(name, value)
    value = math.floor(value + 0.5)
    if value == settings.get(name) then return end
    Engine.Prefs.Set(rows[name].key, value)
    rows[name].apply(value)
end

-- On the disk. Where that can't be, the player hears of it and plays on.
function settings.save()
    if not Engine.Prefs.Save() then events.raise(events.SHOW_MESSAGE, texts.notSaved) end
end

-- Each scene has a sun of its own, and the client sets its frame rate when it starts.
function settings.apply()
    for name, row in pairs(rows) do row.apply(settings.get(name)) end
end

return settings
