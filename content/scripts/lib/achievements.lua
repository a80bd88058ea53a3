-- Remembers what the player's hero has done at least once. The server stores it. In single-player mode, and until the server has
-- confirmed an achievement, it is stored among the preferences, by account and hero.
local entities = require("entities")
local events = require("events")
local server = require("server")

local prefs = Engine.Prefs

-- The values are the names that the server stores. The server calls achievements "deeds".
local achievements = {
    -- The hero has ridden its own horse.
    RODE_HORSE = "rode",
    -- The hero has defeated the Old Cairn, and has shown Odo the weapon that it left behind. This ends the story.
    SHOWED_TROPHY = "told",
}
local ALL = { achievements.RODE_HORSE, achievements.SHOWED_TROPHY }
-- The achievements of the hero, by name. They are complete as soon as the server has sent its own.
local achieved, isComplete = {}, false

local function getKey(achievement)
    local connection = Kestrun.KxLuaHelper.GetConnectParam()
    local account = Kestrun.GlobalConstant.IS_NETWORK and connection.user or ""
    return ("deed_%s_%s_%s"):format(achievement, account, connection.rolename)
end

-- Sends the stored achievements to the server, and receives all that the server knows. Those needn't be stored here any longer.
local function synchronize()
    local stored = {}
    for _, achievement in ipairs(ALL) do
        if prefs.Has(getKey(achievement)) then stored[#stored + 1] = achievement end
    end
    server.request("remember", { deeds = stored }, function(reply)
        if (reply.retcode or 0) ~= 0 then return end
        isComplete = true
        for _, achievement in ipairs(reply.deeds or {}) do
            achieved[achievement] = true
            if Kestrun.GlobalConstant.IS_NETWORK then prefs.Remove(getKey(achievement)) end
        end
    end)
end

function achievements.has(achievement) return achieved[achievement] == true end

-- Returns whether the hero certainly lacks an achievement. This is false until the server has answered.
function achievements.isMissing(achievement) return isComplete and not achieved[achievement] end

function achievements.add(achievement)
    if achieved[achievement] then return end
    achieved[achievement] = true
    prefs.Set(getKey(achievement), 1)
    synchronize()
end

events.listen(events.ENTITY_ADDED, function(id)
    if id == entities.heroId then synchronize() end
end)

return achievements
