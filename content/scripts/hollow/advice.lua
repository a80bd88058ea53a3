-- What the squire says of the Old Cairn to whom it would beat: that it is too strong for a beginner, and after a defeat what helps.
-- Who has beaten it for the first time hears where he can go from there. All of that she also says when she is asked.
local bars = require("hollow.bars")
local entities = require("entities")
local loadingScreen = require("loadingScreen")
local hint = require("hint")
local outfits = require("outfits")
local place = require("place")
local quest = require("play.quest")
local reasons = require("play.reasons")
local routines = require("routines")
local squire = require("hollow.squire")
local tables = require("tables")
local texts = require("texts")

-- The level from which a hero is its match, if he leaves half of its red lights in time.
local MATCH = tables.parameter("guardianMatch")
-- Seconds until she warns him. The place's name has come by then. Otherwise it would wait until he has read her words, and so would
-- the lesson that tells how to roll, for which the Cairn doesn't wait.
local LATER = 1.2

local advice = {}
-- Whether the Old Cairn has fallen since he came.
local hasFallen = false

local function say(text) hint.showImportant(texts.said:format(texts.squire, text:format(MATCH))) end

local function isBeginner() return entities.getHero().level < MATCH end

-- Within a routine: once the player sees where he is.
function advice.giveOnArrival()
    hasFallen = false
    loadingScreen.waitForScene()
    routines.wait(LATER)
    if entities.getHero() and isBeginner() then say(texts.cairnWarning) end
end

-- Within a routine: once the letters have come that tell of the victory.
function advice.giveAfterVictory()
    hasFallen = true
    if outfits.hasTrophy() then return end
    routines.wait(LATER)
    if entities.getHero() then say(texts.cairnBeaten) end
end

function advice.giveAfterDefeat() say(isBeginner() and texts.cairnGrow or texts.cairnDodge) end

local function answer()
    if hasFallen then return quest.isOver() and texts.cairnRests or texts.cairnBeaten end
    return isBeginner() and texts.cairnWarning or texts.cairnDodge
end

-- By E, which would mean the way out if it were open and in the picture: he hears her, if she is there, and reads where it is. False
-- in other places.
function advice.tryGive()
    if place.id ~= place.HOLLOW then return false end
    if squire.turnToHero() then say(answer()) end
    reasons.show(bars.areClosed() and texts.barred or texts.wayOut)
    return true
end

return advice
