-- Somebody has reached a new level, and everybody sees it.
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

-- The effect "a new level", where he stands.
local RISEN, ORIGIN = 41, 0

-- A victory has become a story, and the player watches it.
local isTold = false
events.listen(events.VICTORY, function() isTold = true end)
for _, ending in ipairs({ events.VICTORY_SHOWN, events.SCENE_CHANGE }) do
    events.listen(ending, function() isTold = false end)
end

local function celebrate(risen)
    Kestrun.KxLuaWrapper.AddEffectToEntity(risen.eid, RISEN, ORIGIN)
    if risen.eid ~= entities.heroId then return end
    sounds.play("blessing")
    messages.add(texts.risen:format(risen.level, strength.getAttack(), entities.getHero().hpMax))
end

-- Who looks at something else sees it afterwards, and who is on the way to another place there.
server.listen("Risen", function(risen)
    routines.start(function()
        repeat routines.wait() until Kestrun.SceneHelper.GetHeroData() and entities.getHero() and window.isBaseOnTop() and not isTold
        celebrate(risen)
        if risen.level == levels.MAX then celebration.celebrateLastLevel(risen.eid) end
    end)
end)
