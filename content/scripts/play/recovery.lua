-- Restores a part of the hero's health each second while nobody fights the hero, where scripts decide about its health.
-- Elsewhere the server does this.
local entities = require("entities")
local events = require("events")
local gear = require("gear")
local place = require("place")
local tables = require("tables")

-- Seconds after the last hit until the recovery begins.
local FIGHT_DELAY = tables.parameter("heroCalm")
-- The part of the maximum health that the hero gets back each time, and the seconds from one time to the next.
local HEALED_PART, PAUSE = tables.parameter("heroRecovers"), 1

local recovery = {}
local nextTime = 0

local function now() return Engine.Time.ExactNow end

-- Gives the hero a part of its maximum health. Returns by how much the health has increased.
function recovery.heal(part)
    local hero = entities.getHero()
    local healing = math.floor(math.min(hero.hpMax - hero.hp, hero.hpMax * part))
    Kestrun.KxLuaWrapper.UpdateEntityProp(hero.id, "hp", hero.hp + healing)
    return healing
end

-- Runs in each frame.
function recovery.step()
    local hero = entities.getHero()
    if now() < nextTime or not hero or not hero.hp then return end
    if hero.hp >= hero.hpMax or entities.isDefeated(hero) or not place.isClientControlled() then return end
    nextTime = now() + PAUSE
    recovery.heal(HEALED_PART * (1 + gear.getTotal("moreRecovery") / 100))
end

events.listen(events.DAMAGE, function(attackerId, targetId)
    if attackerId == entities.heroId or targetId == entities.heroId then nextTime = now() + FIGHT_DELAY end
end)

return recovery
