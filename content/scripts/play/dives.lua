-- Lets the hero's kestrel dive at entities that the hero hits, where scripts decide about fights. Elsewhere the server
-- does this.
local entities = require("entities")
local events = require("events")
local ai = require("ai")
local place = require("place")
local skills = require("skills")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
-- What the kestrel wears: its own feathers.
local OUTFIT = { math.tointeger(tables.parameter("kestrelLooks")) }
-- Metres per second on the way to its prey.
local FLIGHT_SPEED = tables.parameter("kestrelFlight")
-- Seconds.
local DIVE_DURATION = tables.parameter("kestrelDive")
-- Metres from the hero at which the kestrel gives up.
local MAX_DISTANCE = tables.parameter("kestrelLeash")

local dives = {}
-- The hero's kestrel, its skill, and the entity that it attacks. Nil if there is none.
local kestrel, skill, prey
-- When the kestrel can attack again, and when the current dive ends. The latter is nil before the dive begins.
local readyTime, diveEnd = 0, nil

local function now() return Engine.Time.ExactNow end

local function stopAttack()
    prey, diveEnd, readyTime = nil, nil, now() + skill.cooldown
    wrapper.RoleFightState(kestrel.id, false)
end

-- Runs in each frame.
function dives.step()
    if not kestrel or not prey or not entities.getHero() then return end
    if entities.all[kestrel.id] ~= kestrel then
        kestrel, prey = nil, nil
        return
    end
    if diveEnd then
        if now() > diveEnd then stopAttack() end
        return
    end

    local isPreyGone = prey.isDead or entities.all[prey.id] ~= prey
    if isPreyGone or entities.getDistance(kestrel, entities.getHero()) > MAX_DISTANCE then
        stopAttack()
    elseif entities.getDistance(kestrel, prey) > skill.attackDistance then
        ai.walkTo(kestrel, prey, FLIGHT_SPEED)
    else
        ai.attack(kestrel, skill, prey)
        diveEnd = now() + DIVE_DURATION
    end
end

events.listen(events.ENTITY_ADDED, function(id)
    if entities.all[id].kind ~= entities.PET or not place.isClientControlled() then return end
    kestrel, prey, diveEnd = entities.all[id], nil, nil
    skill = skills.get(tables.row("pet_base", kestrel.row).normalSkill)
    -- Otherwise the client would choose random clothes.
    Kestrun.SceneHelper.GetEntityData(id).magicalList = OUTFIT
end)

events.listen(events.SCENE_CHANGE, function() kestrel, prey = nil, nil end)

events.listen(events.DAMAGE, function(attackerId, targetId)
    local isReady = kestrel and not prey and now() >= readyTime
    if attackerId ~= entities.heroId or not isReady then return end
    local hit = entities.all[targetId]
    if not hit or hit.isDead then return end
    prey = hit
    wrapper.RoleFightState(kestrel.id, true)
end)

return dives
