-- The hero's basic actions: walking, skills, rolling. What takes several of them, such as walking to a foe and
-- attacking it, is in "play.task".
local aim = require("play.aim")
local entities = require("entities")
local blessings = require("play.blessings")
local data = require("data")
local events = require("events")
local misses = require("play.misses")
local actions = require("play.actions")
local skills = require("skills")
local texts = require("texts")
local walls = require("play.walls")

local wrapper = Kestrun.KxLuaWrapper
-- The client's number for a roll, the target ID of a skill without a target, and the level of all skills.
local ROLL, NO_TARGET, SKILL_LEVEL = 1, -1, 1
-- Metres from a position at which the hero has reached it.
local ARRIVAL_DISTANCE = 0.1
-- How the client reports changes of cooldowns: one has begun, or all of them pass faster or slower.
local COOLDOWN_STARTED, SPEED_CHANGED = 1, 2

local hero = {}
-- The direction in which keys or the stick steer the hero, and whether a wall stops it.
local steerX, steerZ, isBlocked = 0, 0, false
-- When the cooldown of each skill ends, by the skill's ID, and how much faster than normal cooldowns pass.
local cooldownEnds, cooldownSpeed = {}, 1

-- Turns the hero to a position at once.
local function faceTo(entity, x, z)
    local isGradual, speed = false, 0
    wrapper.FaceToPoint(entity.id, x, entity.y, z, isGradual, speed)
end

-- Lets the hero run in a direction on the ground until the direction changes; (0, 0) stops the hero. The client
-- continues this after interruptions. In front of a wall, the hero only turns to the direction.
function hero.steer(x, z)
    local wasBlocked = isBlocked
    isBlocked = walls.update(entities.getHero(), x, z)
    if x == steerX and z == steerZ and isBlocked == wasBlocked then return end
    steerX, steerZ = x, z
    if not isBlocked then
        wrapper.JoystickControl(x, 0, z)
        return
    end
    if not wasBlocked then wrapper.JoystickControl(0, 0, 0) end
    local entity = entities.getHero()
    faceTo(entity, entity.x + x, entity.z + z)
end

function hero.isSteered() return steerX ~= 0 or steerZ ~= 0 end

-- Lets the hero walk to a position. Returns false if it can't walk now.
function hero.walkTo(x, y, z)
    local position = { x = x, z = z }
    return actions.start({
        isMovement = true,
        try = function(entity)
            local unusedSpeed, ignoresObstacles = 0, false
            wrapper.RoleMove(entity.id, x, y, z, unusedSpeed, ignoresObstacles)
        end,
        hasStarted = function(entity)
            return entity.state == entities.RUNNING or entities.getDistance(entity, position) < ARRIVAL_DISTANCE
        end,
    })
end

-- Turns the hero at once. 0 degrees is north.
function hero.turnTo(degrees)
    local entity, yaw = entities.getHero(), math.rad(degrees)
    faceTo(entity, entity.x + math.sin(yaw), entity.z + math.cos(yaw))
end

function hero.stop() wrapper.RoleStop(entities.heroId) end

-- Returns the skill of a number key, or nil. A transformed hero has only one: the last skill of the monster.
function hero.getSkill(number)
    local monster = blessings.getMonsterShape()
    if monster then
        local ids = monster.skillIds
        if number ~= 1 or not ids or #ids == 0 then return nil end
        return skills.get(ids[#ids - 1])
    end
    local entity = entities.getHero()
    return entity and skills.getHeroSkills(entity.calling)[number]
end

-- Returns the remaining cooldown of a skill in seconds, at the normal speed.
function hero.getCooldown(skill)
    if not skill then return 0 end
    return math.max(0, (cooldownEnds[skill.id] or 0) - Engine.Time.ExactNow) * cooldownSpeed
end

local function setCooldownSpeed(speed)
    local now = Engine.Time.ExactNow
    for id, time in pairs(cooldownEnds) do cooldownEnds[id] = now + (time - now) * cooldownSpeed / speed end
    cooldownSpeed = speed
end

function hero.canUseSkill(number)
    local skill = hero.getSkill(number)
    return skill and not entities.isDefeated(entities.getHero()) and hero.getCooldown(skill) == 0
end

-- Uses the skill of a number key against an entity, or, if there is none, in the hero's direction. Some skills have a
-- second hit, which follows by itself if the player doesn't steer the hero. Without an entity it only follows if
-- "isAimed" is true.
function hero.useSkill(number, entity, isAimed)
    -- The skill, and the ID of the one that the client uses instead of it if the hero has a certain buff.
    local skill, replacementId
    return actions.start({
        try = function(heroEntity)
            -- While the action was waiting, the hero may have been transformed.
            skill = hero.getSkill(number)
            if not skill then
                actions.cancel()
                actions.refuse()
                return
            end
            replacementId = Kestrun.SceneHelper.GetHeroData().gestData:GetSkill(skill.id)
            local x, z = 0, 0
            if entity then x, z = entity.x - heroEntity.x, entity.z - heroEntity.z end
            local hasDirection = entity ~= nil or isAimed == true
            local usesSecondHit = hasDirection and not hero.isSteered()
            local targetId = entity and entity.id or NO_TARGET
            wrapper.RoleSkill(heroEntity.id, skill.id, x, 0, z, SKILL_LEVEL, targetId, usesSecondHit)
        end,
        hasStarted = function(heroEntity)
            local currentId = heroEntity.skill or 0
            if currentId == 0 then return false end
            -- The skill can be the first one of a chain, and the hero may already use a later one.
            return currentId == replacementId or skills.get(currentId).firstId == skill.id
        end,
        onStarted = function(heroEntity)
            if not entity then return end
            faceTo(heroEntity, entity.x, entity.z)
            aim(skill, entity)
            misses.watch(entity)
        end,
    })
end

-- Lets the hero roll. Returns false if it can't now.
function hero.roll()
    if blessings.getMonsterShape() then
        actions.refuse(texts.ramLimits)
        return false
    end
    return actions.start({
        try = function(entity) wrapper.RoleSlide(entity.id, ROLL) end,
        hasStarted = function(entity) return entity.state == entities.ROLLING end,
    })
end

-- The client reports when a cooldown begins, but not how long it is. Each change is a pair: the key is a skill's ID, and
-- the value says whether its cooldown has begun or is over. If the value is SPEED_CHANGED, the key is the new speed.
data.listen(data.HERO, function(record)
    local changes = record.skillCds
    if not changes then return end
    for index = 0, #changes - 1 do
        local change = changes[index]
        local number = tonumber(change.key)
        if change.value == SPEED_CHANGED then
            setCooldownSpeed(number)
        else
            local id = math.tointeger(number)
            local duration = change.value == COOLDOWN_STARTED and skills.get(id).cooldown / cooldownSpeed or 0
            cooldownEnds[id] = Engine.Time.ExactNow + duration
        end
    end
end)

events.listen(events.HERO_REMOVED, function() setCooldownSpeed(1) end)
-- The client doesn't steer a new hero yet.
events.listen(events.ENTITY_ADDED, function(id)
    if id == entities.heroId then steerX, steerZ, isBlocked = 0, 0, false end
end)

return hero
