-- The Old Cairn, the guardian of the hollow: a heap of stones that gets up when the hero comes near. It has three
-- attacks, and red light on the ground warns of each one.
local entities = require("entities")
local attacks = require("hollow.attacks")
local effects = require("effects")
local events = require("events")
local ai = require("ai")
local place = require("place")
local routines = require("routines")
local skills = require("skills")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
-- The Cairn's key in the file of the place.
local KEY = "1"
local LIE_MOTION, GET_UP_MOTION = "lie", "appear"
-- Seconds.
local GET_UP_DURATION = 1.8
local ATTACK_DURATION = 2.7
-- Degrees per second. Even a foe behind the Cairn is in front of it when it has got up.
local TURN_SPEED = 180 / GET_UP_DURATION
-- Seconds between two attacks. The pause is shorter if the Cairn has lost half of its health.
local PAUSE, SHORT_PAUSE = 1.4, 0.7
-- The part of a skill's range from which the Cairn uses it.
local RANGE_PART = 0.85
-- The kind of camera shake when the Cairn gets up, and the row of the effect.
local SHAKE, STONES_EFFECT = 3, 24

local cairn = {}
-- What other modules know about the Cairn, see the module "place".
local state = place.guardianState
-- When the Cairn can attack again, and when the cooldown of each skill ends.
local nextAttackTime, cooldownEnds = 0, {}

local function now() return Engine.Time.ExactNow end

-- Places a new Cairn on the ground, with all its health, and waits until it exists. Must be called in a routine.
function cairn.reset()
    cairn.endFight()
    if state.id then wrapper.RemoveEntity(state.id) end
    state.id = wrapper.CreateEntity(entities.MONSTER, KEY)
    wrapper.RoleMotion(state.id, entities.APPEARING, LIE_MOTION, "")
    while not place.findGuardian() do routines.wait() end
    -- Pause its state machine. Otherwise it would get up by itself.
    wrapper.PauseSM(state.id, true)
end

-- Returns whether somebody has hit the Cairn.
function cairn.isHurt()
    local entity = place.findGuardian()
    return entity ~= nil and entity.hp ~= nil and entity.hp < entity.hpMax
end

-- Lets the Cairn get up and begin the fight. Must be called in a routine.
function cairn.getUp(foe)
    local id = state.id
    state.isAwake = true
    local isGradual = true
    wrapper.FaceToPoint(id, foe.x, foe.y, foe.z, isGradual, TURN_SPEED)
    wrapper.PlayMotion(id, GET_UP_MOTION, "")
    effects.playOn(id, STONES_EFFECT)
    events.raise(events.SHAKE, SHAKE)
    routines.wait(GET_UP_DURATION)
    wrapper.PauseSM(id, false)
    wrapper.RoleFightState(id, true)
    state.isFighting, cooldownEnds, nextAttackTime = true, {}, now() + SHORT_PAUSE
end

-- Returns the best skill for a distance, or nil if there is none. The skill with the longest cooldown is the strongest
-- one.
local function chooseSkill(distance)
    local best
    local ids = tables.row("monster", place.findGuardian().row).skillIds
    for index = 0, #ids - 1 do
        local skill = skills.get(ids[index])
        local canUse = distance < skill.range * RANGE_PART and now() >= (cooldownEnds[skill] or 0)
        if canUse and (not best or skill.cooldown > best.cooldown) then best = skill end
    end
    return best
end

-- Runs in each frame of the fight. The Cairn attacks the foe, or walks nearer if no skill reaches the foe.
function cairn.step(foe)
    local entity = place.findGuardian()
    if not entity or entity.isDead or now() < nextAttackTime then return end
    local skill = chooseSkill(entities.getDistance(entity, foe))
    if not skill then
        ai.walkTo(entity, foe)
        return
    end
    cooldownEnds[skill] = ai.attack(entity, skill, foe)
    attacks.start(entity, skill, foe)
    local isStrong = entity.hp * 2 > entity.hpMax
    nextAttackTime = now() + ATTACK_DURATION + (isStrong and PAUSE or SHORT_PAUSE)
end

function cairn.endFight() state.isAwake, state.isFighting = false, false end

return cairn
