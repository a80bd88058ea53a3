-- Keeps entities visible that fight near the hero: the client fades what stands in front of them.
local entities = require("entities")
local events = require("events")
local place = require("place")
local target = require("play.target")

-- Metres from the hero. Entities who are farther away don't matter.
local MAX_DISTANCE = 16
local MAX_ENTITIES = 4
-- Seconds after a hit for which an entity counts as fighting.
local FIGHT_DURATION = 4
-- Seconds from one update to the next.
local UPDATE_PAUSE = 0.25

local fading = {}
-- When each entity has hit somebody or was hit last, by its ID.
local lastHitTimes = {}
-- When the next update is due, and the IDs that the client received last.
local nextUpdate, sentIds = 0, {}

-- Returns the IDs of the most important entities: first the hero's foe, then the nearest ones.
local function findFighters(hero)
    local foe, now, found = place.findFightingGuardian() or target.get(), Engine.Time.RealNow, {}
    for _, entity in pairs(entities.all) do
        local wasHit = now < (lastHitTimes[entity.id] or 0) + FIGHT_DURATION
        local isFighting = wasHit and entities.getDistance(hero, entity) < MAX_DISTANCE
        local isFoe = entity == foe and target.isFoe(entity)
        if entity ~= hero and (isFighting or isFoe) then found[#found + 1] = entity end
    end

    local function getRank(entity) return entity == foe and 0 or entities.getDistance(hero, entity) end
    table.sort(found, function(a, b) return getRank(a) < getRank(b) end)
    local ids = {}
    for index = 1, math.min(MAX_ENTITIES, #found) do ids[index] = found[index].id end
    return ids
end

local function wasSent(ids)
    for index = 1, math.max(#ids, #sentIds) do
        if ids[index] ~= sentIds[index] then return false end
    end
    return true
end

-- Runs in each frame.
function fading.step()
    local hero, now = entities.getHero(), Engine.Time.RealNow
    if not hero or now < nextUpdate then return end
    nextUpdate = now + UPDATE_PAUSE
    local ids = findFighters(hero)
    if wasSent(ids) then return end
    sentIds = ids
    Kestrun.KxLuaWrapper.KeepInSight(ids)
end

events.listen(events.DAMAGE, function(attackerId, targetId)
    local now = Engine.Time.RealNow
    lastHitTimes[attackerId], lastHitTimes[targetId] = now, now
end)
events.listen(events.ENTITY_REMOVED, function(id) lastHitTimes[id] = nil end)
-- The client forgets the list together with the hero.
events.listen(events.HERO_REMOVED, function() sentIds, lastHitTimes = {}, {} end)

return fading
