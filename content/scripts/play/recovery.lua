-- The hero gets his life back while he is in peace, a little each second. The server sees to that where it knows how he is.
local beings = require("beings")
local events = require("events")
local place = require("place")
local tables = require("tables")

-- Seconds after his last fight until it begins, which part of his life he gets each time, and how often.
local CALM, PART, PERIOD = tables.parameter("heroCalm"), tables.parameter("heroRecovers"), 1

local recovery = {}
local due = 0

local function now() return Engine.Time.ExactNow end

-- Each frame.
function recovery.step()
    local own = beings.hero()
    if now() < due or not own or not own.hp or own.hp >= own.hpMax or beings.isFallen(own) then return end
    if Kestrun.GlobalConstant.IS_NETWORK and place.id ~= place.HOLLOW then return end
    due = now() + PERIOD
    Kestrun.KxLuaWrapper.UpdateEntityProp(own.id, "hp", math.min(own.hpMax, math.floor(own.hp + own.hpMax * PART)))
end

events.listen(events.DAMAGE, function(hitter, id)
    if hitter == beings.heroId or id == beings.heroId then due = now() + CALM end
end)

return recovery
