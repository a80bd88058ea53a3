-- Music, and the sounds of the interface. How loud they are is the player's choice, see the module "settings".
local assets = require("assets")
local routines = require("routines")

local PLAYER = "Sounds"

local sounds = {}

-- Outlives scenes.
local player = Engine.SceneObject.Find(PLAYER)
if not player then
    player = Engine.SceneObject(PLAYER)
    Engine.EngineObject.Persist(player)
end
local music, effects = player:AddComponent(Engine.AudioSource), player:AddComponent(Engine.AudioSource)
music.Loop = true

local function load(name)
    return assets.load("Sound/" .. name, Engine.AudioClip)
end

function sounds.play(name)
    routines.start(function()
        local clip = load(name .. ".wav")
        if clip then effects:PlayOnce(clip) end
    end)
end

-- Goes on where it is when it plays already.
function sounds.playMusic(name)
    if music.IsPlaying then return end
    routines.start(function()
        music.Clip = load(name .. ".ogg")
        music:PlayClip()
    end)
end

-- Both from 0 to 1.
function sounds.setMusicVolume(volume) music.Volume = volume end
function sounds.setEffectsVolume(volume) effects.Volume = volume end

function sounds.clear()
    Engine.EngineObject.Destroy(player)
end

return sounds
