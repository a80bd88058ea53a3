-- Lets heroes help each other up. A defeated hero lies on the ground until it respawns, or until another player helps
-- it.
local bending = require("play.bending")
local effects = require("effects")
local entities = require("entities")
local messages = require("messages")
local place = require("place")
local server = require("server")
local sounds = require("sounds")
local texts = require("texts")

-- The row of the effect "healing".
local HEALING_EFFECT = 42

local helping = {}

-- In single-player places, the only other player entity is the squire. She gets up by herself, and helps nobody.
local function isOtherPlayer(entity) return entity.kind == entities.PLAYER and not place.isSinglePlayer end

-- Returns whether an entity is a defeated player whom the hero can help.
function helping.isNeeded(entity) return isOtherPlayer(entity) and entity.isDead == true end

-- Returns whether there is a player nearby who could help the hero.
function helping.isHelperNear()
    for _, entity in pairs(entities.all) do
        if isOtherPlayer(entity) and not entities.isDefeated(entity) then return true end
    end
    return false
end

function helping.start(entity) bending.start(entity, "helpUp") end

-- Returns the topic of the message that a player was defeated, see the module "messages". The message is removed when
-- somebody has helped that player up.
function helping.getDefeatTopic(playerName) return "fell " .. playerName end

-- Everybody sees the effect. Only the two heroes' players read about it.
server.listen("HelpedUp", function(event)
    effects.playOn(event.eid, HEALING_EFFECT)
    local defeated, helper, hero = entities.all[event.eid], entities.all[event.friend], entities.getHero()
    if not defeated or not helper then return end
    messages.remove(helping.getDefeatTopic(defeated.name))

    if helper == hero then
        sounds.play("blessing")
        messages.add(texts.hasHelped:format(defeated.name))
    elseif defeated == hero then
        sounds.play("blessing")
        messages.add(texts.helpedBy:format(helper.name))
    end
end)

return helping
