-- Controls the monsters in single-player mode, in the same way as the server does otherwise. A calm monster walks around near its home.
-- If it is attacked, it fights back, but returns home when the enemy is gone or too far away. There it becomes calm again, and only then
-- it regains its health.
local ai = require("ai")
local entities = require("entities")
local events = require("events")
local paths = require("paths")
local returnPoint = require("offline.returnPoint")
local skills = require("skills")
local spacing = require("spacing")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper

-- The server uses the same parameters, see its file "MonsterParameters.cs".

-- For calm monsters: how many metres from home they walk, and at which part of their full speed. Then the average seconds between two
-- walks, and how many metres they keep from the hero on the way.
local ROAM_DISTANCE, ROAM_SPEED_FACTOR = tables.parameter("beastRoam"), tables.parameter("beastStroll")
local ROAM_PAUSE, PASSING_DISTANCE = tables.parameter("beastPause"), tables.parameter("beastPasses")
-- Seconds from the first hit that a monster takes to its first attack, and for which it stands still during an attack.
local REACTION_TIME, ATTACK_TIME = tables.parameter("beastHesitates"), tables.parameter("beastStrikes")
-- How far a monster moves around its enemy at a time, in radians.
local CIRCLE_ANGLE = tables.parameter("beastTurn")
-- How many metres from home a monster follows its enemy. If the fight begins far from home, it follows the enemy at least this many metres
-- farther.
local CHASE_DISTANCE, MIN_CHASE_DISTANCE = tables.parameter("beastLeash"), tables.parameter("beastAnswers")
-- Seconds at home until a monster is calm after a fight, and the buff that it loses then.
local CALMING_TIME, ANGER_BUFF = tables.parameter("beastCalm"), math.tointeger(tables.parameter("beastAnger"))

local monsters = {}
-- What each monster is doing, by its ID:
--   home                 the position (x, y, z) to which it returns
--   speed, skill         its full speed, and the skill for its attacks. Some monsters have none
--   roams                whether it walks around while it is calm
--   circleRadius         the distance at which it moves around its enemy between two attacks, or 0
--   target, targetSpeed  where it walks while it has no enemy
--   enemy                the entity that it fights, or nil
--   chaseDistance        how far from its home it follows the enemy
--   nextActionTime       when it walks or attacks again
--   calmTime             when it becomes calm
--   isUpset              whether it isn't calm yet after a fight
local states = {}
-- The spawn points that had a monster already. Monsters of test cases have no spawn point.
local usedSpawnPoints = {}

local function getTime() return Engine.Time.ExactNow end

local function pause(state)
    state.nextActionTime = getTime() + ROAM_PAUSE * (0.5 + math.random())
    state.calmTime = getTime() + CALMING_TIME
end

-- Lets a monster without an enemy walk. It doesn't walk through the hero, even if the hero lies on the ground.
local function walkTo(monster, state, target, speed)
    state.target, state.targetSpeed = target, speed
    local hero = entities.getHero()
    local firstTarget = hero and entities.getDetour(monster, hero, PASSING_DISTANCE, target) or target
    ai.walkTo(monster, firstTarget, speed)
end

-- While a monster isn't upset, the client restores its health.
local function setUpset(monster, state, isUpset)
    if state.isUpset == isUpset then return end
    state.isUpset = isUpset
    wrapper.RoleFightState(monster.id, isUpset)
    if not isUpset then wrapper.RoleBuff(monster.id, ANGER_BUFF, false) end
end

-- Lets a standing monster walk to another position from time to time. It also walks away from an entity that stands in it.
local function roam(monster, state)
    local mustMakeRoom = not spacing.isFree(monster, monster)
    if not mustMakeRoom and (state.isUpset or getTime() <= state.nextActionTime) then return end
    local home = state.home
    local isAtHome = entities.getDistance(monster, home) < 2 * ROAM_DISTANCE
    if isAtHome and not state.roams then return end

    local angle, distance = math.random() * 2 * math.pi, state.roams and math.random() * ROAM_DISTANCE or 0
    local target = { x = home.x + math.sin(angle) * distance, y = home.y, z = home.z + math.cos(angle) * distance }
    if not spacing.isFree(monster, target) then return end
    local isSlow = isAtHome and not mustMakeRoom
    walkTo(monster, state, target, isSlow and state.speed * ROAM_SPEED_FACTOR or state.speed)
end

local function updateWithoutEnemy(monster, state)
    if state.isUpset and entities.getDistance(monster, state.home) > 2 * ROAM_DISTANCE then
        walkTo(monster, state, state.home, state.speed)
    elseif monster.state == entities.RUNNING then
        -- The hero may have stepped into the path.
        walkTo(monster, state, state.target, state.targetSpeed)
    end
    if monster.state ~= entities.STANDING then
        pause(state)
        return
    end
    if getTime() > state.calmTime then setUpset(monster, state, false) end
    roam(monster, state)
end

-- Lets a monster move around its enemy between two attacks. It only walks straight ahead, because a long path around a cliff would lead
-- it out of the fight.
local function circleEnemy(monster, state)
    -- The next attack is possible one cooldown after the start of the last one.
    local attackEnd = state.nextActionTime - state.skill.cooldown + ATTACK_TIME
    if state.circleRadius == 0 or monster.state ~= entities.STANDING or getTime() < attackEnd then return end
    local enemy, radius = state.enemy, state.circleRadius
    local angle = math.atan(monster.x - enemy.x, monster.z - enemy.z) + CIRCLE_ANGLE
    local target = { x = enemy.x + math.sin(angle) * radius, y = enemy.y, z = enemy.z + math.cos(angle) * radius }
    ai.walkTo(monster, paths.findStraightEnd(monster, target), state.speed)
end

-- Returns whether a monster must go on fighting. It gives up if the enemy is gone, defeated or hidden, or if its home is too far away.
local function canFight(monster, state)
    local enemy = state.enemy
    local isPresent = entities.all[enemy.id] == enemy and not entities.isDefeated(enemy) and not enemy.hideState
    return isPresent and entities.getDistance(monster, state.home) <= state.chaseDistance
end

-- Returns whether a monster must walk before it can attack, because it is too far away or stands in its enemy.
local function mustMove(monster, state)
    local distance = entities.getDistance(monster, state.enemy)
    -- If the enemy follows the monster, it could never get away. So after some seconds it attacks from where it is.
    local hasPatience = getTime() < state.nextActionTime + spacing.PATIENCE
    local isTooClose = distance < spacing.WIDTH and hasPatience
    return distance > state.skill.attackDistance or isTooClose
end

local function fight(monster, state)
    if not canFight(monster, state) then
        state.enemy, state.target, state.targetSpeed = nil, state.home, state.speed
        pause(state)
    elseif getTime() < state.nextActionTime or ai.isAttacking(monster) then
        circleEnemy(monster, state)
    elseif mustMove(monster, state) then
        local target = spacing.findPointBefore(monster, state.enemy, state.skill.stopDistance)
        ai.walkTo(monster, target, state.speed)
    else
        state.nextActionTime = ai.attack(monster, state.skill, state.enemy)
    end
end

-- Called in each frame.
function monsters.step()
    for id, state in pairs(states) do
        local monster = entities.all[id]
        if monster and not monster.isDead then
            if state.enemy then fight(monster, state) else updateWithoutEnemy(monster, state) end
        end
    end
end

-- Lets a monster fight back after an attack. If the attacker is a pet, its owner becomes the enemy.
function monsters.onAttacked(id, attackerId)
    local state, enemy = states[id], entities.all[attackerId]
    if enemy and enemy.kind == entities.PET then enemy = entities.getHero() end
    if not state or not enemy or state.enemy then return end
    local monster = entities.all[id]
    if not state.skill then
        setUpset(monster, state, true)
        pause(state)
        return
    end
    state.enemy = enemy
    state.chaseDistance = math.max(CHASE_DISTANCE, entities.getDistance(monster, state.home) + MIN_CHASE_DISTANCE)
    state.nextActionTime = getTime() + REACTION_TIME
    setUpset(monster, state, true)
end

-- Takes control of a monster. Its current position becomes its home. If it replaces a defeated monster, it appears some way off and walks
-- home.
function monsters.add(monster)
    local row = tables.row("monster", monster.row)
    local hasSkill = row.skillIds and #row.skillIds > 0
    local home = { x = monster.x, y = monster.y, z = monster.z }
    local state = {
        home = home, target = home, speed = monster.speed, targetSpeed = monster.speed,
        skill = hasSkill and skills.get(row.skillIds[0]) or nil,
        roams = row.grazes, circleRadius = row.circles, isUpset = false,
    }
    states[monster.id] = state
    pause(state)
    if usedSpawnPoints[monster.spawnId] then
        local start = returnPoint.find(home)
        wrapper.RolePosition(monster.id, start.x, start.y, start.z)
        state.nextActionTime = 0
    end
    usedSpawnPoints[monster.spawnId] = monster.spawnId ~= 0
end

function monsters.remove(id) states[id] = nil end

events.listen(events.ENTITY_REMOVED, monsters.remove)
events.listen(events.SCENE_CHANGE, function() usedSpawnPoints = {} end)

return monsters
