-- Shows everybody nearby when a hero reaches a new level.
local effects = require("effects")
local entities = require("entities")
local events = require("events")
local celebration = require("play.celebration")
local levels = require("levels")
local messages = require("messages")
local routines = require("routines")
local server = require("server")
local sounds = require("sounds")
local strength = require("play.strength")
local texts = require("texts")
local window = require("window")

-- The row of the effect "a new level".
local LEVEL_EFFECT = 41

-- Whether the player is watching the story after a victory.
local isWatchingStory = false
events.listen(events.VICTORY, function() isWatchingStory = true end)
for _, id in ipairs({ events.VICTORY_SHOWN, events.SCENE_CHANGE }) do
    events.listen(id, function() isWatchingStory = false end)
end

local function showLevel(id, level)
    effects.playOn(id, LEVEL_EFFECT)
    if id ~= entities.heroId then return end
    sounds.play("blessing")
    messages.add(texts.newLevel:format(level, strength.getAttack(), entities.getHero().hpMax))
end

-- Returns whether the hero is in a place, and nothing covers the game.
local function canShow()
    return Kestrun.SceneHelper.GetHeroData() and entities.getHero() and window.isBaseOnTop() and not isWatchingStory
end

server.listen("Risen", function(event)
    routines.start(function()
        repeat routines.wait() until canShow()
        showLevel(event.eid, event.level)
        if event.level == levels.MAX then celebration.celebrateLastLevel(event.eid) end
    end)
end)
