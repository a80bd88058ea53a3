-- Somebody has reached a new level, and everybody sees it.
local beings = require("beings")
local messages = require("messages")
local routines = require("routines")
local server = require("server")
local sounds = require("sounds")
local strength = require("play.strength")
local texts = require("texts")
local window = require("window")

-- The effect "a new level", where he stands.
local RISEN, ORIGIN = 41, 0

local function celebrate(risen)
    Kestrun.KxLuaWrapper.AddEffectToEntity(risen.eid, RISEN, ORIGIN)
    if risen.eid ~= beings.heroId then return end
    sounds.play("blessing")
    messages.add(texts.risen:format(risen.level, strength.attack(), beings.hero().hpMax))
end

-- Who looks at something else sees it afterwards. The victory that has lifted him may be about to become a story.
server.listen("Risen", function(risen)
    routines.start(function()
        repeat routines.wait() until window.isFree()
        celebrate(risen)
    end)
end)
