-- The Old Cairn itself: a heap of stones that gets up, and strikes with three blows that it tells ahead.
local entities = require("entities")
local attacks = require("hollow.attacks")
local events = require("events")
local ai = require("ai")
local place = require("place")
local routines = require("routines")
local skills = require("skills")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
-- Its key in the file of the place.
local KEY = "1"
local LIES, RISES = "lie", "appear"
-- Seconds that getting up takes, that a blow does, and that it rests after one: less, when it has lost half its life.
local RISING, BLOW, PAUSE, SHORT_PAUSE = 1.8, 2.7, 1.4, 0.7
-- Part of a blow's reach from which it strikes.
local NEAR = 0.85
-- The ground trembles when it gets up.
local TREMBLING, ROCKS = 3, 24

local cairn, guard = {}, place.guardianState
-- When it does something again, and when each blow has rested, by its skill.
local rested, ready = 0, {}

local function now() return Engine.Time.ExactNow end

-- It lies at its place, with all its life. Within a routine.
function cairn.reset()
    cairn.endFight()
    if guard.id then wrapper.RemoveEntity(guard.id) end
    guard.id = wrapper.CreateEntity(entities.MONSTER, KEY)
    wrapper.RoleMotion(guard.id, entities.APPEARING, LIES, "")
    while not place.findGuardian() do routines.wait() end
    -- It would stand up by itself.
    wrapper.PauseSM(guard.id, true)
end

-- Somebody has struck it where it lies.
function cairn.isHurt()
    local own = place.findGuardian()
    return own ~= nil and own.hp ~= nil and own.hp < own.hpMax
end

-- Within a routine.
function cairn.getUp(foe)
    local id = guard.id
    guard.isUp = true
    wrapper.FaceToPoint(id, foe.x, foe.y, foe.z, true, 1)
    wrapper.PlayMotion(id, RISES, "")
    wrapper.AddEffectToEntity(id, ROCKS, 0)
    events.raise(events.SHAKE, TREMBLING)
    routines.wait(RISING)
    wrapper.PauseSM(id, false)
    wrapper.RoleFightState(id, true)
    guard.fights, ready, rested = true, {}, now() + SHORT_PAUSE
end

-- The one that rests longest is the mightiest.
local function choose(distance)
    local best
    local known = tables.row("monster", place.findGuardian().row).skillIds
    for at = 0, #known - 1 do
        local blow = skills.get(known[at])
        local isFit = distance < blow.reach * NEAR and now() >= (ready[blow] or 0)
        if isFit and (not best or blow.rests > best.rests) then best = blow end
    end
    return best
end

-- Each frame of the fight.
function cairn.step(foe)
    local own = place.findGuardian()
    if not own or own.isDead or now() < rested then return end
    local blow = choose(entities.getDistance(own, foe))
    if not blow then
        ai.walkTo(own, foe)
        return
    end
    ready[blow] = ai.attack(own, blow, foe)
    attacks.start(own, blow, foe)
    rested = now() + BLOW + (own.hp * 2 > own.hpMax and PAUSE or SHORT_PAUSE)
end

-- It rests, and the fight is over.
function cairn.endFight() guard.isUp, guard.fights = false, false end

return cairn
