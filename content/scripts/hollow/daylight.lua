-- Whoever comes out of the hollow is dazzled by the light.
local loadingScreen = require("loadingScreen")
local events = require("events")
local place = require("place")
local routines = require("routines")

-- How bright it seems at first, and seconds until the eyes are used to it.
local BRIGHT, SECONDS = 1.6, 2.6
local PLAIN = 1

-- Where the hero was last.
local last

events.listen(events.SCENE_OPENED, function()
    local before, here = last, place.id
    last = here
    -- Who comes back after a lost connection is still there.
    if before ~= place.HOLLOW or here == before then return end
    loadingScreen.useBrightFade()
    local effects = Kestrun.Game.EffectMgr.Current
    effects:EnableBCS(BRIGHT, PLAIN, PLAIN)
    routines.start(function()
        loadingScreen.waitForScene()
        if place.id ~= here then return end
        effects.screenEffect:RunFadeTween(SECONDS, BRIGHT, PLAIN)
        routines.wait(SECONDS)
        if place.id == here then effects:DisableImageEffect() end
    end)
end)
