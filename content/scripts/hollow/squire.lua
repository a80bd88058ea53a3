-- The squire, who fights beside the hero in the hollow. Online the server sends her. In a single-player game, scripts
-- create another player for her role.
local entities = require("entities")
local attacks = require("hollow.attacks")
local events = require("events")
local ai = require("ai")
local messages = require("messages")
local spacing = require("spacing")
local visibility = require("visibility")
local skills = require("skills")
local tables = require("tables")
local texts = require("texts")
local paths = require("paths")

local wrapper = Kestrun.KxLuaWrapper
-- The squire's row in the table "deputy".
local ROW = 1
-- What she wears, by the rows of the table "magical_list": her head with her clothes, and her shield.
local OUTFIT = { 7, 8 }
-- The players' camp. The server gives her another one, with which her attacks would hurt the hero.
local PLAYERS_CAMP = 1

-- Metres from the hero at which she begins to follow, and metres beside the hero at which she stops then. The lantern
-- floats on the other side.
local FOLLOW_DISTANCE, FOLLOW_SIDE = 4, 1.8
-- She only walks to a position if there is a path that ends within this many metres of it.
local PATH_TOLERANCE = 0.3
-- How many metres the lantern floats beside a standing hero, along the x axis, and the distance that she keeps from it.
local LANTERN_OFFSET, LANTERN_DISTANCE = tables.parameter("guardFollow"), 1
-- She hides the hero if she is within this many metres of the line from the camera to the hero. She covers the view if
-- she is within this many metres of the camera.
local VIEW_WIDTH, CAMERA_DISTANCE = 0.9, 2.6
-- Seconds from one search for a better position to the next.
local SEARCH_PAUSE = 0.3

-- The part of a skill's range from which she uses it, the part of that distance at which she stops, and the seconds
-- between two attacks.
local RANGE_PART, STOP_PART, ATTACK_PAUSE = 0.8, 0.9, 2.4
-- Seconds until she reacts to an attack of the Old Cairn.
local REACTION_TIME = 0.35
-- How she searches for a safe position, in metres: the distance from the attacked area, the step from one circle around
-- her to the next, the radius of the largest circle, and by how much farther away a better position may be.
local SAFETY_MARGIN, SEARCH_STEP, SEARCH_RADIUS, MAX_EXTRA_DISTANCE = 0.6, 0.6, 9, 1.2
-- The number of positions on each circle.
local DIRECTIONS = 12

-- Degrees per second with which she turns to the hero.
local TURN_SPEED = 300
-- Seconds until she gets up after a defeat.
local DOWN_DURATION = 9

local squire = {}
-- Her entity ID, or nil before her first arrival.
local id
-- When she can attack again, when she can search for a better position again, and when she gets up. The latter is nil
-- while she isn't defeated.
local nextAttackTime, nextSearchTime, getUpTime = 0, 0, nil
-- When she will react to the current attack of the Old Cairn. Nil if it won't hit her.
local reactionTime
-- The states in which she lies on the ground.
local IS_LYING = { [entities.DYING] = true, [entities.LYING] = true }

local function now() return Engine.Time.ExactNow end

local function getEntity() return entities.all[id] end

local function takeEntity(newId)
    id = newId
    Kestrun.SceneHelper.GetEntityData(id).magicalList = OUTFIT
    wrapper.OnSetEntityCampId(id, PLAYERS_CAMP)
end

events.listen(events.ENTITY_ADDED, function(newId)
    if entities.all[newId].kind == entities.DEPUTY then takeEntity(newId) end
end)

-- Lets her appear beside the hero, unless the server sends her.
function squire.join()
    nextAttackTime, getUpTime = 0, nil
    if Kestrun.GlobalConstant.IS_NETWORK then return end
    local hero = entities.getHero()
    takeEntity(wrapper.CreateEntity(entities.PLAYER, ROW, hero.x - FOLLOW_SIDE, hero.y, hero.z))
    Kestrun.SceneHelper.GetEntityData(id).coreData.nickName = texts.squire
end

local function chooseSkill()
    local row = tables.row("deputy", ROW)
    local usesSpecialSkill = math.random(3) == 1
    return skills.get(usesSpecialSkill and row.skillIds[0] or row.normalSkillId)
end

local function getUp()
    getUpTime = nil
    wrapper.PauseSM(id, false)
    wrapper.RoleRevive(id)
end

-- Runs in each frame while she is defeated.
local function waitToGetUp(entity)
    -- Pause her state machine. Otherwise the client would let a squire from the server fade like a monster, and she would
    -- never get up.
    if IS_LYING[entity.state] then wrapper.PauseSM(id, true) end
    if not getUpTime then
        getUpTime = now() + DOWN_DURATION
        messages.add(texts.squireRests)
    end
    if now() >= getUpTime then getUp() end
end

-- Returns whether she doesn't hide the hero, the lantern or the view if she stands at a position.
local function isUnobtrusive(position, hero)
    local squareFromLantern = (position.x - hero.x - LANTERN_OFFSET) ^ 2 + (position.z - hero.z) ^ 2
    return squareFromLantern > LANTERN_DISTANCE ^ 2
        and not visibility.isInFrontOf(position, hero, VIEW_WIDTH)
        and not visibility.fillsView(position, CAMERA_DISTANCE)
end

-- The same with the position as the only argument, for "spacing.findPointBefore".
local function isUnobtrusiveNow(position) return isUnobtrusive(position, entities.getHero()) end

-- Returns whether a position is good for following the hero: near, but not inside the hero, and unobtrusive.
local function isGoodForFollowing(position, hero)
    if not position then return false end
    local distance = entities.getDistance(position, hero)
    return distance >= spacing.WIDTH and distance < FOLLOW_DISTANCE and isUnobtrusive(position, hero)
end

local function follow(entity, hero)
    if isGoodForFollowing(entity, hero) then return end
    local isNear = entities.getDistance(entity, hero) < FOLLOW_DISTANCE
    local isGoingToGoodPosition = isNear and entity.state == entities.RUNNING and isGoodForFollowing(entity.destination, hero)
    if isGoingToGoodPosition or now() < nextSearchTime then return end
    nextSearchTime = now() + SEARCH_PAUSE

    -- She stops beside the hero, at a right angle to the direction from which she comes. First she tries the side with the
    -- smaller x, because the lantern floats on the other one.
    local angle = math.atan(entity.x - hero.x, entity.z - hero.z)
    local firstSide = entity.z < hero.z and FOLLOW_SIDE or -FOLLOW_SIDE
    for _, side in ipairs({ firstSide, -firstSide }) do
        local position = { x = hero.x + math.cos(angle) * side, y = hero.y, z = hero.z - math.sin(angle) * side }
        if isUnobtrusive(position, hero) and paths.hasPath(hero, position, PATH_TOLERANCE) then
            ai.walkTo(entity, position)
            return
        end
    end
    if not isNear then ai.walkTo(entity, entities.getPointBefore(entity, hero, FOLLOW_SIDE)) end
end

-- Walks to a position, unless the Old Cairn's current attack will hit it.
local function walkIfSafe(entity, position)
    if not attacks.willHit(position, 0) then ai.walkTo(entity, position) end
end

local function isSafeAndUnobtrusive(position) return isUnobtrusiveNow(position) and not attacks.willHit(position, 0) end

-- Lets her walk around the foe if she hides the hero. Returns whether she is doing so.
local function tryClearView(entity, hero, foe)
    if isUnobtrusive(entity, hero) then return false end
    if entity.state == entities.RUNNING and entity.destination and isUnobtrusive(entity.destination, hero) then return true end
    if now() < nextSearchTime then return false end
    nextSearchTime = now() + SEARCH_PAUSE
    local position = spacing.findPointBefore(entity, foe, entities.getDistance(entity, foe), isSafeAndUnobtrusive)
    if not isSafeAndUnobtrusive(position) then return false end
    ai.walkTo(entity, position)
    return true
end

-- Returns the nearest position that the current attack won't hit, or nil. An unobtrusive one is better if it isn't much
-- farther away.
local function findSafePosition(entity, hero)
    local nearest, nearestDistance
    for distance = SEARCH_STEP, SEARCH_RADIUS, SEARCH_STEP do
        if nearest and distance > nearestDistance + MAX_EXTRA_DISTANCE then break end
        for direction = 0, DIRECTIONS - 1 do
            local angle = direction * 2 * math.pi / DIRECTIONS
            local position = { x = entity.x + math.sin(angle) * distance, y = entity.y, z = entity.z + math.cos(angle) * distance }
            local isPossible = not attacks.willHit(position, SAFETY_MARGIN) and spacing.isFree(entity, position)
                and paths.hasPath(entity, position, PATH_TOLERANCE)
            if isPossible then
                if isUnobtrusive(position, hero) then return position end
                nearest, nearestDistance = nearest or position, nearestDistance or distance
            end
        end
    end
    return nearest
end

-- Lets her avoid the Old Cairn's current attack. Returns whether she is doing so.
local function tryAvoidAttack(entity, hero)
    local isWalking = entity.state == entities.RUNNING and entity.destination ~= nil
    local isWalkingIntoAttack = isWalking and attacks.willHit(entity.destination, 0)
    if not attacks.willHit(entity, 0) and not isWalkingIntoAttack then
        reactionTime = nil
        return false
    end

    reactionTime = reactionTime or now() + REACTION_TIME
    if now() < reactionTime then return false end
    if isWalking and not isWalkingIntoAttack then return true end
    local position = findSafePosition(entity, hero)
    if position then ai.walkTo(entity, position) end
    return position ~= nil
end

-- Uses a skill against the foe, or walks nearer.
local function attack(entity, foe)
    local skill = chooseSkill()
    local distance = skill.range * RANGE_PART + entities.getExtraRadius(foe)
    if entities.getDistance(entity, foe) > distance then
        walkIfSafe(entity, spacing.findPointBefore(entity, foe, distance * STOP_PART, isUnobtrusiveNow))
    else
        ai.attack(entity, skill, foe)
        nextAttackTime = now() + ATTACK_PAUSE
    end
end

local function fight(entity, hero, foe)
    local isAvoiding = tryAvoidAttack(entity, hero)
    if isAvoiding then return end

    -- The Old Cairn may have walked over her on its way to the hero.
    local freePosition = spacing.isHidden(entity, foe) and spacing.findFreePoint(entity, spacing.WIDTH)
    if freePosition then
        walkIfSafe(entity, freePosition)
        return
    end

    local isClearingView = tryClearView(entity, hero, foe)
    if not isClearingView and not reactionTime and now() > nextAttackTime then attack(entity, foe) end
end

-- Runs in each frame. Without a foe, she follows the hero.
function squire.step(foe)
    local entity, hero = getEntity(), entities.getHero()
    if not entity or not hero then return end
    if entity.isDead then
        waitToGetUp(entity)
        return
    end
    if ai.isAttacking(entity) then return end
    if foe then fight(entity, hero, foe) else follow(entity, hero) end
end

-- Turns her to the hero for a talk. Returns false if she is defeated or too far away.
function squire.turnToHero()
    local entity, hero = getEntity(), entities.getHero()
    if not entity or entity.isDead or entities.getDistance(entity, hero) > FOLLOW_DISTANCE then return false end
    local isGradual = true
    wrapper.FaceToPoint(id, hero.x, entity.y, hero.z, isGradual, TURN_SPEED)
    return true
end

-- Gives her all her health back after a fight.
function squire.recover()
    if getEntity() then getUp() end
end

-- Places her beside the hero if she is far away. Otherwise the bars could close between them.
function squire.moveToHero()
    local entity, hero = getEntity(), entities.getHero()
    if entity and entities.getDistance(entity, hero) > FOLLOW_DISTANCE then
        wrapper.RolePosition(id, hero.x - FOLLOW_SIDE, hero.y, hero.z)
    end
end

function squire.setHidden(isHidden)
    if getEntity() then wrapper.RoleHideState(id, isHidden) end
end

return squire
