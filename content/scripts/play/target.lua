-- The hero's target: the entity that the player has clicked, hit or selected by key last. It can also be an entity that
-- isn't a foe.
local entities = require("entities")
local clicks = require("clicks")
local events = require("events")
local hero = require("play.hero")
local place = require("place")
local visibility = require("visibility")
local paths = require("paths")

-- Metres from the hero. Entities who are farther away can't be the target.
local MAX_DISTANCE = 25
-- Metres by which the hero can move away from a person before the person isn't the target any more.
local MAX_PERSON_DISTANCE = 4
-- Metres from a foe to which a path must lead.
local REACH = 3
-- Metres from the hero within which it attacks foes who aren't in the player's view.
local NEAR_DISTANCE = 10
-- Metres from the hero to the next foe during a fight.
local MAX_SWITCH_DISTANCE = 12
-- For clicks on a foe, in metres: from its feet to its middle, and the radius around that. It is larger than the
-- client's own, because monsters are long and move on while the player aims.
local MIDDLE_HEIGHT, CLICK_RADIUS = 0.7, 0.9

-- Seconds after a hit for which the fight continues.
local FIGHT_DURATION = 5
-- Seconds after the player has chosen a target in which it comes before foes who are nearer.
local CHOICE_DURATION = 5
-- Seconds without any action of the hero after which the target is reset.
local IDLE_TIMEOUT = 10
-- Metres that count less for a foe who fights another player, so that friends fight together.
local SHARED_FOE_BONUS = 4
-- Seconds after a victory in which players still press the keys of the fight.
local VICTORY_DURATION = 2.5

local target = {}
-- The target, or nil, and the smallest distance that the hero has had from it.
local current, minDistance = nil, nil
-- When the player has chosen a target last, and when the hero has last done something with it.
local choiceTime, actionTime = 0, 0
-- When the hero has won its last fight. Choosing another target resets it.
local victoryTime = -VICTORY_DURATION

-- This module also sets these fields of entities:
--     fightTime        when the hero and the entity have hit each other last
--     attackTime       when the entity has hit the hero last
--     sharedFightTime  when a player has hit the entity last

-- Returns whether a fight continues if its last hit was at this time.
local function isRecent(time) return time ~= nil and Engine.Time.ExactNow - time < FIGHT_DURATION end

local function isInRange(entity) return entities.getDistance(entities.getHero(), entity) < MAX_DISTANCE end

local function wasJustChosen() return Engine.Time.ExactNow - choiceTime < CHOICE_DURATION end

-- Returns whether the hero has left the target, or hasn't done anything with it for a long time. Also updates
-- "minDistance".
local function isAbandoned(entity)
    if Engine.Time.ExactNow - math.max(actionTime, entity.fightTime or 0) > IDLE_TIMEOUT then return true end
    if not isInRange(entity) then return not wasJustChosen() end
    if entity.kind ~= entities.NPC then return false end
    local distance = entities.getDistance(entities.getHero(), entity)
    minDistance = math.min(minDistance, distance)
    return distance > minDistance + MAX_PERSON_DISTANCE
end

-- Returns whether the hero can fight an entity. Where the server decides about fights, it can't fight monsters that
-- scripts have created.
function target.isFoe(entity)
    if entity.kind ~= entities.MONSTER then return false end
    return entity.id < entities.FIRST_CLIENT_ID or place.isClientControlled()
end

-- Returns the target, or nil. Resets it first if it is gone, or if the hero has left it.
function target.get()
    if not current then return nil end
    local isGone = entities.all[current.id] ~= current or current.isDead or not entities.getHero()
    if isGone or isAbandoned(current) then current = nil end
    return current
end

-- Makes an entity the target, because the player will probably want to do something with it. Foes who are nearer can
-- still come before it.
function target.suggest(entity) current, minDistance, actionTime = entity, math.huge, Engine.Time.ExactNow end

-- Makes an entity the target, because the player has chosen it. Nil resets the target.
function target.choose(entity)
    target.suggest(entity)
    choiceTime, victoryTime = Engine.Time.ExactNow, -VICTORY_DURATION
end

-- Must be called while the hero is doing something with an entity. If it is the target, it remains the target.
function target.keep(entity)
    if entity == current then actionTime = Engine.Time.ExactNow end
end

-- Handles a click on an entity with which the hero can't do anything. Other players become the target unless it is a
-- foe.
function target.lookAt(entity)
    local previous = target.get()
    local hasFoe = previous and target.isFoe(previous)
    if entity.kind == entities.PLAYER and not hasFoe then target.choose(entity) end
end

-- Returns whether the hero can attack a foe above or below a cliff from where it is. The skill can be nil.
function target.canAttackAcrossCliff(entity, skill)
    return skill ~= nil and paths.canAttackAcrossCliff(entities.getHero(), entity, skill.range)
end

-- Returns the position from which the hero can attack a foe above or below a cliff: where it is, or the edge of the
-- cliff. Returns nil if there is no such position, or no cliff. The skill can be nil.
function target.findAttackPointAtCliff(entity, skill)
    return skill and paths.findAttackPointAtCliff(entities.getHero(), entity, skill.range)
end

-- Returns whether the hero can attack an entity with a skill, or walk to it without a long detour around a cliff.
-- Without a skill, the first one counts.
function target.canReach(entity, skill)
    local heroEntity = entities.getHero()
    skill = skill or hero.getSkill(1)
    if skill and paths.isWithinReach(heroEntity, entity, skill.range) then return true end
    return paths.isReachable(heroEntity, entity, REACH) or target.findAttackPointAtCliff(entity, skill) ~= nil
end

-- Returns the foes whom the hero can reach with a skill, or else with the first one. Those who attack the hero come
-- first, then the nearest ones.
local function findFoes(skill)
    local heroEntity, found = entities.getHero(), {}
    local function getRank(entity)
        local distance = entities.getDistance(heroEntity, entity)
        if isRecent(entity.attackTime) then return distance - MAX_DISTANCE end
        return distance - (isRecent(entity.sharedFightTime) and SHARED_FOE_BONUS or 0)
    end
    for _, entity in pairs(entities.all) do
        local isLivingFoe = target.isFoe(entity) and not entity.isDead
        if isLivingFoe and isInRange(entity) and target.canReach(entity, skill) then found[#found + 1] = entity end
    end
    table.sort(found, function(a, b) return getRank(a) < getRank(b) end)
    return found
end

-- Returns whether a foe is within a distance from the hero. Guardians are larger than others.
local function isWithin(foe, distance)
    return entities.getDistance(entities.getHero(), foe) < distance + entities.getExtraRadius(foe)
end

-- Returns whether the hero can attack a foe with a skill without walking: within a distance, or above or below a cliff.
local function canAttackFromHere(foe, skill, distance)
    return isWithin(foe, distance) or target.canAttackAcrossCliff(foe, skill)
end

-- Returns the foe whom the player has clicked or narrowly missed, or nil. The arguments are the position on the ground
-- behind the pointer. Of several foes, it is the one who is nearest to the camera.
function target.findClicked(x, y, z)
    local eye, found, minSquare = Engine.Camera.Main.Transform.Position, nil, math.huge
    entities.updateAllPositions()
    for _, entity in pairs(entities.all) do
        local square = (entity.x - eye.X) ^ 2 + (entity.z - eye.Z) ^ 2
        local isNearer = target.isFoe(entity) and not entity.isDead and square < minSquare
        if isNearer and clicks.passesNear(x, y, z, entity.x, entity.y + MIDDLE_HEIGHT, entity.z, CLICK_RADIUS) then
            found, minSquare = entity, square
        end
    end
    return found
end

-- Selects the next foe in the player's view. After the last one comes the first one again. Returns false if there is no
-- other foe. During a fight, foes who are far away are ignored.
function target.selectNext(isFighting)
    local previous = target.get()
    local firstFoe, nextFoe, isAfterPrevious = nil, nil, false
    for _, foe in ipairs(findFoes()) do
        local canSelect = visibility.isOnScreen(foe) and (not isFighting or isWithin(foe, MAX_SWITCH_DISTANCE))
        if canSelect and not firstFoe then firstFoe = foe end
        if canSelect and isAfterPrevious and not nextFoe then nextFoe = foe end
        if foe == previous then isAfterPrevious = true end
    end
    local found = nextFoe or firstFoe
    if not found or found == previous then return false end
    target.choose(found)
    return true
end

local function findFirst(foes, isMatch)
    for _, foe in ipairs(foes) do
        if isMatch(foe) then return foe end
    end
    return nil
end

-- Returns whether the hero can attack the foe that is its target. The arguments are those of "target.findFoe".
local function canAttackTarget(foe, distance, canWalk, skill)
    -- The hero walks to a foe whom the player has just chosen even if this is a long way. But it doesn't leave a cliff
    -- from which it can attack the foe with the first skill.
    local acceptsLongWalk = canWalk and wasJustChosen() and not target.findAttackPointAtCliff(foe, hero.getSkill(1))
    if acceptsLongWalk then return true end
    local isNearEnough = canWalk or canAttackFromHere(foe, skill, distance)
    return isNearEnough and target.canReach(foe, skill)
end

-- Finds the foe for an attack, and makes it the target. "distance" is how near the hero must be to use the skill, and
-- "canWalk" says whether the hero may walk to the foe.
--
-- Returns nil if there is no such foe. Then the second result is the foe for whom the attack was probably meant, or nil.
function target.findFoe(distance, canWalk, skill)
    local targetFoe, foes = target.get(), findFoes(skill)
    if targetFoe and not target.isFoe(targetFoe) then targetFoe = nil end
    local function isInReach(foe) return canAttackFromHere(foe, skill, distance) end

    -- The target comes first if the hero needn't walk to it, or if the player has just chosen it.
    local canAttackTargetFoe = targetFoe and canAttackTarget(targetFoe, distance, canWalk, skill)
    if canAttackTargetFoe and (isInReach(targetFoe) or wasJustChosen()) then return targetFoe end

    -- Then any foe to whom the hero needn't walk, then the target, then a foe who is near. Without a target, the hero
    -- also walks to a foe who is far away but visible.
    local found = findFirst(foes, isInReach)
    if not found and canAttackTargetFoe then found = targetFoe end
    if not found and canWalk then
        found = findFirst(foes, function(foe)
            return isWithin(foe, NEAR_DISTANCE) or not targetFoe and visibility.isOnScreen(foe)
        end)
    end

    if not found then return nil, targetFoe or findFirst(foes, visibility.isOnScreen) end
    current, actionTime = found, Engine.Time.ExactNow
    return found
end

-- Returns the foe to whom the path is the shortest. Returns nil if there is a foe near the hero or in the player's
-- view.
function target.findFarFoe()
    local nearFoe = findFirst(findFoes(), function(foe) return isWithin(foe, NEAR_DISTANCE) or visibility.isOnScreen(foe) end)
    if nearFoe then return nil end
    local heroEntity, found, minLength = entities.getHero(), nil, math.huge
    entities.updateAllPositions()
    for _, entity in pairs(entities.all) do
        if target.isFoe(entity) and not entity.isDead then
            local pathEnd, length = paths.measure(heroEntity, entity)
            if length < minLength and paths.isWithinReach(pathEnd, entity, REACH) then found, minLength = entity, length end
        end
    end
    return found
end

-- Returns whether the hero and an entity nearby have just hit each other.
function target.isOpponent(entity)
    return isRecent(entity.fightTime) and not entity.isDead and isWithin(entity, NEAR_DISTANCE)
end

-- Returns the entity that the hero fights: the target, or else the nearest opponent. Returns nil if there is no fight.
function target.getOpponent()
    local heroEntity = entities.getHero()
    if not heroEntity then return nil end
    local chosen = target.get()
    if chosen and target.isOpponent(chosen) then return chosen end

    local nearest
    for _, entity in pairs(entities.all) do
        local isNearer = target.isOpponent(entity)
            and (not nearest or entities.getDistance(heroEntity, entity) < entities.getDistance(heroEntity, nearest))
        if isNearer then nearest = entity end
    end
    return nearest
end

function target.isFighting()
    for _, entity in pairs(entities.all) do
        if target.isOpponent(entity) then return true end
    end
    return false
end

-- Returns whether the hero has just won a fight. Players often press the keys of the fight once too often then.
function target.hasWon() return Engine.Time.ExactNow - victoryTime < VICTORY_DURATION and not target.isFighting() end

-- Extends the time after a victory, because the hero is taking the loot.
function target.extendVictory()
    if target.hasWon() then victoryTime = Engine.Time.ExactNow end
end

events.listen(events.DAMAGE, function(attackerId, targetId)
    local now = Engine.Time.ExactNow
    local attacker, hit = entities.all[attackerId], entities.all[targetId]
    if attacker and hit and attacker.kind == entities.PLAYER then hit.sharedFightTime = now end

    local previous = target.get()
    local isHeroAttacking = attackerId == entities.heroId
    local foe
    if isHeroAttacking then
        foe = hit
    elseif targetId == entities.heroId then
        foe = attacker
    end
    if not foe or not target.isFoe(foe) then return end
    foe.fightTime = now
    if foe.isDead then return end
    if not isHeroAttacking then foe.attackTime = now end

    -- The foe becomes the target if there is no other one, or if the hero has hit it because the other one is out of
    -- reach.
    local skill = hero.getSkill(1)
    local hasFoe = previous and target.isFoe(previous)
    local isOutOfReach = hasFoe and isHeroAttacking and not (skill and canAttackFromHere(previous, skill, skill.range))
    if not hasFoe or isOutOfReach then current = foe end
end)

events.listen(events.ENTITY_DEFEATED, function(id)
    if isRecent(entities.all[id].fightTime) then victoryTime = Engine.Time.ExactNow end
end)
events.listen(events.HERO_REMOVED, function() current = nil end)

return target
