-- Who was beaten lies where he fell until he goes on elsewhere, or a friend helps him up.
local bending = require("play.bending")
local entities = require("entities")
local messages = require("messages")
local place = require("place")
local server = require("server")
local sounds = require("sounds")
local texts = require("texts")

-- The effect "healing", where he stands.
local REFRESHED, ORIGIN = 42, 0

local helping = {}

-- Where he is by himself the only other one is a squire, who gets up by herself and helps nobody.
local function isFriend(entity) return entity.kind == entities.PLAYER and not place.isSinglePlayer end

function helping.isNeeded(entity) return isFriend(entity) and entity.isDead == true end

-- Whether somebody is near who could help the hero up.
function helping.isHelperNear()
    for _, entity in pairs(entities.all) do
        if isFriend(entity) and not entities.isDefeated(entity) then return true end
    end
    return false
end

function helping.start(entity) bending.start(entity, "helpUp") end

-- Everybody sees it, and both read of it.
server.listen("HelpedUp", function(told)
    Kestrun.KxLuaWrapper.AddEffectToEntity(told.eid, REFRESHED, ORIGIN)
    local fallen, friend = entities.all[told.eid], entities.all[told.friend]
    if not fallen or not friend then return end
    messages.remove("fell " .. fallen.name)
    if fallen ~= entities.getHero() and friend ~= entities.getHero() then return end
    sounds.play("blessing")
    local isOwn = friend == entities.getHero()
    messages.add((isOwn and texts.helps or texts.helped):format(isOwn and fallen.name or friend.name))
end)

return helping
