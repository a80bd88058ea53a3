-- Music before the game, and the sounds of the interface. How loud they are is the player's choice, see the module
-- "settings"; in the game each place brings its own music.
local assets = require("assets")
local routines = require("routines")

-- Rows of the table "sound".
local NUMBERS = { theme = 1, click = 2, confirm = 3, error = 4, blessing = 17, picked = 18, page = 19, arrival = 20 }
local MUSIC = 0

local wrapper = Kestrun.KxLuaWrapper
local sounds = {}

-- Each is a type of its own, so that none cuts off another.
function sounds.play(name)
    wrapper.AudioPlayAndStopAsync(NUMBERS[name], NUMBERS[name], false)
end

function sounds.playMusic(name)
    routines.start(function()
        assets.load(("Sound/%s.ogg"):format(name), Engine.AudioClip)
        wrapper.AudioPlayAndStop(MUSIC, NUMBERS[name], false)
    end)
end

-- Both in percent. The second is that of everything but music, wherever it sounds.
function sounds.setMusicVolume(volume) wrapper.SetBgSourceVolume(volume) end
function sounds.setEffectsVolume(volume) Engine.AudioListener.Volume = volume / 100 end

return sounds
