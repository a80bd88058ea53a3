-- Who was beaten lies where he fell until he goes on elsewhere, or a friend helps him up.
local bending = require("play.bending")
local beings = require("beings")
local messages = require("messages")
local place = require("place")
local server = require("server")
local sounds = require("sounds")
local texts = require("texts")

-- The effect "healing", where he stands.
local REFRESHED, ORIGIN = 42, 0

local helping = {}

-- Where he is by himself the only other one is a squire, who gets up by herself and helps nobody.
local function isFriend(being) return being.kind == beings.PLAYER and not place.isAlone end

function helping.isNeeded(being) return isFriend(being) and being.isDead == true end

-- Whether somebody is near who could help the hero up.
function helping.isNear()
    for _, being in pairs(beings.all) do
        if isFriend(being) and not beings.isFallen(being) then return true end
    end
    return false
end

function helping.begin(being) bending.to(being, "helpUp") end

-- Everybody sees it, and both read of it.
server.listen("HelpedUp", function(told)
    Kestrun.KxLuaWrapper.AddEffectToEntity(told.eid, REFRESHED, ORIGIN)
    local fallen, friend = beings.all[told.eid], beings.all[told.friend]
    if not fallen or not friend then return end
    messages.forget("fell " .. fallen.name)
    if fallen ~= beings.hero() and friend ~= beings.hero() then return end
    sounds.play("blessing")
    local isOwn = friend == beings.hero()
    messages.add((isOwn and texts.helps or texts.helped):format(isOwn and fallen.name or friend.name))
end)

return helping
