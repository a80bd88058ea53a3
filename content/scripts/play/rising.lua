-- Somebody has reached a new level, and everybody sees it.
local beings = require("beings")
local events = require("events")
local feast = require("play.feast")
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
for _, ending in ipairs({ events.PEACE, events.SCENE_CHANGE }) do
    events.listen(ending, function() isTold = false end)
end

local function celebrate(risen)
    Kestrun.KxLuaWrapper.AddEffectToEntity(risen.eid, RISEN, ORIGIN)
    if risen.eid ~= beings.heroId then return end
    sounds.play("blessing")
    messages.add(texts.risen:format(risen.level, strength.attack(), beings.hero().hpMax))
end

-- Who looks at something else sees it afterwards, and who is on the way to another place there.
server.listen("Risen", function(risen)
    routines.start(function()
        repeat routines.wait() until Kestrun.SceneHelper.GetHeroData() and beings.hero() and window.isFree() and not isTold
        celebrate(risen)
        if risen.level == levels.LAST then feast.hold(risen.eid) end
    end)
end)
