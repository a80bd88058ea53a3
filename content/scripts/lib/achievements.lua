-- What the player's hero has done once, as far as people speak of it later. The server keeps it with him. Until it has heard of it, and
-- for who plays alone, it stands among the preferences, by account and name.
local entities = require("entities")
local events = require("events")
local server = require("server")

local prefs = Engine.Prefs

local achievements = {
    -- He has ridden his own horse, and shown Odo what the Old Cairn had.
    RODE_HORSE = "rode", SHOWED_TROPHY = "told",
}
local ALL = { achievements.RODE_HORSE, achievements.SHOWED_TROPHY }
-- By name, and whether that is all of it.
local done, isKnown = {}, false

local function key(deed)
    local who = Kestrun.KxLuaHelper.GetConnectParam()
    return ("deed_%s_%s_%s"):format(deed, Kestrun.GlobalConstant.IS_NETWORK and who.user or "", who.rolename)
end

-- What the server has taken needn't stand here any more.
local function report()
    local new = {}
    for _, deed in ipairs(ALL) do
        if prefs.Has(key(deed)) then new[#new + 1] = deed end
    end
    server.request("remember", { deeds = new }, function(reply)
        if (reply.retcode or 0) ~= 0 then return end
        isKnown = true
        for _, deed in ipairs(reply.deeds or {}) do
            done[deed] = true
            if Kestrun.GlobalConstant.IS_NETWORK then prefs.Remove(key(deed)) end
        end
    end)
end

function achievements.has(deed) return done[deed] == true end

-- He has yet to do it. Right after he has come nobody knows that.
function achievements.isMissing(deed) return isKnown and not done[deed] end

function achievements.add(deed)
    if done[deed] then return end
    done[deed] = true
    prefs.Set(key(deed), 1)
    report()
end

events.listen(events.ENTITY_ADDED, function(id)
    if id == entities.heroId then report() end
end)

return achievements
