-- What the squire says of the Old Cairn to whom it would beat: that it is too strong for a beginner, and after a defeat what helps.
local beings = require("beings")
local curtain = require("ui.curtain")
local hint = require("ui.hint")
local tables = require("tables")
local texts = require("texts")

-- The level from which a hero is its match, if he leaves half of its red lights in time.
local MATCH = tables.parameter("guardianMatch")

local advice = {}

local function say(text) hint.tell(texts.said:format(texts.squire, text:format(MATCH))) end

local function isBeginner() return beings.hero().level < MATCH end

-- Within a routine: once the player sees where he is.
function advice.warn()
    curtain.wait()
    if beings.hero() and isBeginner() then say(texts.cairnWarning) end
end

function advice.comfort() say(isBeginner() and texts.cairnGrow or texts.cairnDodge) end

return advice
