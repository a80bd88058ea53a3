-- Makes the view too bright for a moment when the hero comes out of the hollow.
local loadingScreen = require("loadingScreen")
local events = require("events")
local place = require("place")
local routines = require("routines")

-- The brightness at first and at the end, and the seconds between them.
local BRIGHT, NORMAL, DURATION = 1.6, 1, 2.6

events.listen(events.SCENE_OPENED, function()
    if not place.hasLeftHollow() then return end
    loadingScreen.useBrightFade()
    local here, effects = place.id, Kestrun.Game.EffectMgr.Current
    -- Brightness, contrast and saturation.
    effects:EnableBCS(BRIGHT, NORMAL, NORMAL)
    routines.start(function()
        loadingScreen.waitForScene()
        if place.id ~= here then return end
        effects.screenEffect:RunFadeTween(DURATION, BRIGHT, NORMAL)
        routines.wait(DURATION)
        if place.id == here then effects:DisableImageEffect() end
    end)
end)
