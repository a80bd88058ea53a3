-- The hero gets his life back while he is in peace, a little each second, and by what he finds. The server sees to that where it
-- knows how he is.
local entities = require("entities")
local events = require("events")
local gear = require("gear")
local place = require("place")
local tables = require("tables")

-- Seconds after his last fight until it begins, which part of his life he gets each time, and how often.
local CALM, PART, PERIOD = tables.parameter("heroCalm"), tables.parameter("heroRecovers"), 1

local recovery = {}
local due = 0

local function now() return Engine.Time.ExactNow end

-- Gives back a part of his life. Tells how much he lacked of that.
function recovery.heal(part)
    local own = entities.getHero()
    local life = math.floor(math.min(own.hpMax - own.hp, own.hpMax * part))
    Kestrun.KxLuaWrapper.UpdateEntityProp(own.id, "hp", own.hp + life)
    return life
end

-- Each frame.
function recovery.step()
    local own = entities.getHero()
    if now() < due or not own or not own.hp or own.hp >= own.hpMax or entities.isDefeated(own) then return end
    if not place.isClientControlled() then return end
    due = now() + PERIOD
    recovery.heal(PART * (1 + gear.getTotal("moreRecovery") / 100))
end

events.listen(events.DAMAGE, function(hitter, id)
    if hitter == entities.heroId or id == entities.heroId then due = now() + CALM end
end)

return recovery
