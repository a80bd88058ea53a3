-- While frames take too long, the client leaves out more and more of the picture, and each time says so by a code, as if it
-- were an error.
local beings = require("beings")
local messages = require("messages")
local texts = require("texts")

local SIMPLER_PICTURE = -99
-- Seconds that suffice to read it.
local READING = 8

local smoothness = {}
local isTold = false

-- Whether a code means that. The player reads of it once, at the edge of the game.
function smoothness.hears(code)
    if code ~= SIMPLER_PICTURE then return false end
    if beings.hero() and not isTold then
        isTold = true
        messages.add(texts.message(code), READING)
    end
    return true
end

return smoothness
