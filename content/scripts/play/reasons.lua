-- Tells the player why what he wants comes to nothing: by a sound each time, and in words, but not again and again.
local hint = require("hint")
local sounds = require("sounds")

-- Seconds until the same words are worth saying again.
local PATIENCE = 12

local reasons = {}
-- When each text was shown.
local told = {}

function reasons.show(text)
    sounds.play("error")
    local now = Engine.Time.RealNow
    if told[text] and now - told[text] < PATIENCE then return end
    told[text] = now
    hint.showBrief(text)
end

return reasons
