-- The squire's advice about the Old Cairn: a warning for beginners, help after a defeat, and what to do after the first
-- victory. She also gives it when the player presses E.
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

-- The level that a hero needs to beat the Old Cairn, if the player avoids half of its attacks.
local CAIRN_LEVEL = tables.parameter("guardianMatch")
-- Seconds until the advice, so that the name of the place comes first. Otherwise the name would wait until the player
-- has read the advice, and so would the lesson about rolling, which is needed immediately.
local DELAY = 1.2

local advice = {}
-- Whether the hero has beaten the Old Cairn during this visit.
local hasWon = false

local function say(text) hint.showImportant(texts.said:format(texts.squire, text:format(CAIRN_LEVEL))) end

local function isBeginner() return entities.getHero().level < CAIRN_LEVEL end

-- Tells the player where the exit is, because the camera looks the other way. Beginners see arrows to it instead. The line is
-- brief: an important one could wait until the hero has left or fights again, when it is wrong.
local function showExit()
    if not isBeginner() then hint.showBrief(texts.gateIsExit) end
end

-- A routine that warns a beginner as soon as the player sees the hollow. Others read where the exit is, until they have a trophy.
function advice.giveOnArrival()
    hasWon = false
    loadingScreen.waitForScene()
    routines.wait(DELAY)
    if not entities.getHero() then return end
    if isBeginner() then say(texts.cairnWarning) end
    if not outfits.hasTrophy() then showExit() end
end

-- A routine for the time after a victory. Heroes who already have a trophy need no advice.
function advice.giveAfterVictory()
    hasWon = true
    if outfits.hasTrophy() then return end
    routines.wait(DELAY)
    if entities.getHero() then say(texts.cairnBeaten) end
end

function advice.giveAfterDefeat()
    say(isBeginner() and texts.cairnGrow or texts.cairnDodge)
    showExit()
end

local function findAnswer()
    if hasWon then return quest.isOver() and texts.cairnRests or texts.cairnBeaten end
    return isBeginner() and texts.cairnWarning or texts.cairnDodge
end

-- Gives advice because the player has pressed E, and tells where the exit is or why it is closed. Returns false in
-- other places.
function advice.tryGive()
    if place.id ~= place.HOLLOW then return false end
    local isListening = squire.turnToHero()
    if isListening then say(findAnswer()) end
    reasons.show(bars.areClosed() and texts.gateBarred or texts.gateIsExit)
    return true
end

return advice
