-- Who fights near the hero is seen, friend or foe: what stands before him fades.
local entities = require("entities")
local events = require("events")
local place = require("place")
local target = require("play.target")

-- Metres within which that matters, how many at most, seconds after a blow in which somebody fights, and until it is looked up again.
local NEAR, MOST, FIGHTS, PERIOD = 16, 4, 4, 0.25

local fading = {}
-- When somebody has struck or was struck last, by his id; when it is looked up again; and the ids of whom the client knows.
local blows, due, known = {}, 0, {}

local function rank(own, entity, foe) return entity == foe and 0 or entities.getDistance(own, entity) end

local function find(own)
    local foe, now, found = place.findFightingGuardian() or target.get(), Engine.Time.RealNow, {}
    for _, entity in pairs(entities.all) do
        local isFighting = now < (blows[entity.id] or 0) + FIGHTS and entities.getDistance(own, entity) < NEAR
        if entity ~= own and (isFighting or entity == foe and target.isFoe(entity)) then found[#found + 1] = entity end
    end
    table.sort(found, function(a, b) return rank(own, a, foe) < rank(own, b, foe) end)
    local ids = {}
    for at = 1, math.min(MOST, #found) do ids[at] = found[at].id end
    return ids
end

local function isKnown(ids)
    for at = 1, math.max(#ids, #known) do
        if ids[at] ~= known[at] then return false end
    end
    return true
end

-- Each frame.
function fading.step()
    local own, now = entities.getHero(), Engine.Time.RealNow
    if not own or now < due then return end
    due = now + PERIOD
    local ids = find(own)
    if isKnown(ids) then return end
    known = ids
    Kestrun.KxLuaWrapper.KeepInSight(ids)
end

events.listen(events.DAMAGE, function(hitter, id) blows[hitter], blows[id] = Engine.Time.RealNow, Engine.Time.RealNow end)
events.listen(events.ENTITY_REMOVED, function(id) blows[id] = nil end)
-- The client has forgotten them.
events.listen(events.HERO_REMOVED, function() known, blows = {}, {} end)

return fading
