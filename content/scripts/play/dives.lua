-- The hero's kestrel dives at whomever he strikes, once it has rested. The server sees to that where it knows how he is.
local entities = require("entities")
local events = require("events")
local ai = require("ai")
local place = require("place")
local skills = require("skills")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
-- What it wears: its own feathers.
local LOOKS = { math.tointeger(tables.parameter("kestrelLooks")) }
-- Metres a second on the way to its prey, seconds of a dive, and metres from its master at which it gives up.
local FLIGHT, DIVE, LEASH = tables.parameter("kestrelFlight"), tables.parameter("kestrelDive"), tables.parameter("kestrelLeash")

local dives = {}
local own, skill, prey
-- When it has rested, and when its dive is over.
local rested, done = 0, nil

local function now() return Engine.Time.ExactNow end

local function giveUp()
    prey, done, rested = nil, nil, now() + skill.rests
    wrapper.RoleFightState(own.id, false)
end

-- Each frame.
function dives.step()
    if not own or not prey or not entities.getHero() then return end
    if entities.all[own.id] ~= own then
        own, prey = nil, nil
    elseif done then
        if now() > done then giveUp() end
    elseif prey.isDead or entities.all[prey.id] ~= prey or entities.getDistance(own, entities.getHero()) > LEASH then
        giveUp()
    elseif entities.getDistance(own, prey) > skill.near then
        ai.walkTo(own, prey, FLIGHT)
    else
        ai.attack(own, skill, prey)
        done = now() + DIVE
    end
end

events.listen(events.ENTITY_ADDED, function(id)
    if entities.all[id].kind ~= entities.PET or not place.isClientControlled() then return end
    own, prey, done = entities.all[id], nil, nil
    skill = skills.get(tables.row("pet_base", own.row).normalSkill)
    -- The client dresses it by chance.
    Kestrun.SceneHelper.GetEntityData(id).magicalList = LOOKS
end)

events.listen(events.SCENE_CHANGE, function() own, prey = nil, nil end)

events.listen(events.DAMAGE, function(hitter, id)
    local target = entities.all[id]
    if hitter ~= entities.heroId or not own or prey or not target or target.isDead or now() < rested then return end
    prey = target
    wrapper.RoleFightState(own.id, true)
end)

return dives
