-- Plays the sounds of windows, and the music before the game. In the game, each place has its own music. The player sets the volume, see
-- the module "settings".
local assets = require("assets")
local routines = require("routines")

-- The rows of the table "sound", by name.
local ROWS = { theme = 1, click = 2, confirm = 3, error = 4, blessing = 17, picked = 18, page = 19, arrival = 20 }
-- The client plays one sound of each type at a time. This is the type of the music.
local MUSIC_TYPE = 0

local wrapper = Kestrun.KxLuaWrapper
local sounds = {}

function sounds.play(name)
    -- Each sound has a type of its own, so that it doesn't stop another one.
    local row = ROWS[name]
    local stopsSound = false
    wrapper.AudioPlayAndStopAsync(row, row, stopsSound)
end

function sounds.playMusic(name)
    routines.start(function()
        assets.load(("Sound/%s.ogg"):format(name), Engine.AudioClip)
        local stopsMusic = false
        wrapper.AudioPlayAndStop(MUSIC_TYPE, ROWS[name], stopsMusic)
    end)
end

-- Both volumes are in percent. The second is for everything except music.
function sounds.setMusicVolume(volume) wrapper.SetBgSourceVolume(volume) end
function sounds.setEffectsVolume(volume) Engine.AudioListener.Volume = volume / 100 end

return sounds
