-- Tells the player why something isn't possible: always with a sound, and with a text that isn't repeated within some
-- seconds.
--
--     reasons.show(texts.gateBarred)
local hint = require("hint")
local sounds = require("sounds")

-- Seconds until the same text is shown again.
local REPEAT_PAUSE = 12

local reasons = {}
-- When each text was shown last.
local showTimes = {}

function reasons.show(text)
    sounds.play("error")
    local now = Engine.Time.RealNow
    if showTimes[text] and now - showTimes[text] < REPEAT_PAUSE then return end
    showTimes[text] = now
    hint.showBrief(text)
end

return reasons
