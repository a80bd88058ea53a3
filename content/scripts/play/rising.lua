-- Somebody has reached a new level, and everybody sees it.
local beings = require("beings")
local messages = require("messages")
local server = require("server")
local sounds = require("sounds")
local texts = require("texts")

-- The effect "a new level", where he stands.
local RISEN, ORIGIN = 41, 0

server.listen("Risen", function(risen)
    Kestrun.KxLuaWrapper.AddEffectToEntity(risen.eid, RISEN, ORIGIN)
    if risen.eid ~= beings.heroId then return end
    sounds.play("blessing")
    messages.add(texts.risen:format(risen.level))
end)
