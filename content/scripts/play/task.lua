-- The hero's current task: it walks to a position or an entity, and then does something there, such as attacking a foe
-- or talking with a person.
--
-- Each press of the player is worth one attack, and what follows it automatically. The hero continues the fight if the
-- player presses again, or keeps the mouse button or the key down.
--
--     task.approach(entity)    walks to an entity, and does what is possible there
--     task.walkTo(x, y, z)     walks to a position
--     task.useSkill(1)         uses a skill against the best foe
local Talk = require("ui.talk")
local bending = require("play.bending")
local entities = require("entities")
local blessings = require("play.blessings")
local events = require("events")
local helping = require("play.helping")
local hero = require("play.hero")
local keys = require("keys")
local kites = require("play.kites")
local interaction = require("play.interaction")
local pointer = require("pointer")
local actions = require("play.actions")
local reasons = require("play.reasons")
local riding = require("play.riding")
local spacing = require("spacing")
local settings = require("settings")
local target = require("play.target")
local texts = require("texts")
local items = require("play.items")
local paths = require("paths")
local window = require("window")

-- Metres from an entity from which the hero can talk with it or take it.
local REACH = 2
-- Metres that an entity must move before the hero looks for a new path.
local MIN_MOVEMENT = 0.5
local IS_ITEM = { [entities.PLANT] = true, [entities.DROP] = true }
-- The part of a skill's range from which the hero uses it.
local SKILL_RANGE_PART = 0.8
-- The part of the distance for a task at which the hero stops.
local STOP_PART = 0.9
-- Seconds for one step aside, if the hero stands between a guardian's feet or inside another player, and how often it
-- steps aside.
local SIDESTEP_DURATION, MAX_SIDESTEPS = 0.35, 3
-- Metres from a position at which the hero has reached it.
local ARRIVAL_DISTANCE = 0.3
-- The number of the skill that the hero uses again and again.
local FIRST_SKILL = 1

local task = {}
-- The current task, or nil. It is one of these:
--   A walk to an entity:
--     entity          the entity
--     wasDead         whether the entity was dead at the beginning
--     distance        metres from which the hero acts
--     nextSkill       the number of the skill for the next attack
--     lastSkill       the number of the skill of the last attack, or nil before the first one
--     isRepeated      whether the player has pressed again since that attack
--     sidestepCount   how often the hero has stepped aside, or nil
--     waitUntil       when the current step aside ends
--     pathTarget      where the entity was when the hero began to walk to it, or nil while the hero doesn't walk
--   A walk to a position:
--     position        the position (x, y, z)
--     pathStart       where the hero was when it began to walk, or nil before
--   An attack in the hero's direction, without an entity: "isAimedByPlayer" is true
local current
-- The window of the last talk, or nil.
local talk

-- Returns the distance from which the hero uses a skill against a foe. Some monsters have no skill, and neither has a
-- hero in their shape.
local function getSkillDistance(number, foe)
    local skill = hero.getSkill(number)
    return (skill and skill.range * SKILL_RANGE_PART or 0) + entities.getExtraRadius(foe)
end

-- Returns whether the hero can use the next skill from where it is against a foe above or below a cliff.
local function canAttackAcrossCliff(entity)
    return target.isFoe(entity) and target.canAttackAcrossCliff(entity, hero.getSkill(current.nextSkill))
end

-- Returns whether the hero can act from where it is.
local function isNearEnough(heroEntity, entity)
    return paths.isWithinReach(heroEntity, entity, current.distance) or canAttackAcrossCliff(entity)
end

local function endTalk()
    if talk then talk:close() end
    talk = nil
end

function task.isTalking() return talk ~= nil and talk.object ~= nil end

-- Returns whether a talk can begin. It must not cover a window, or take away a text that the player is writing.
local function canTalk() return window.isBaseOnTop() and not keys.isTyping() end

local function startTalk(entity)
    -- The player may have begun to write while the hero was stopping.
    if not canTalk() then
        task.approach(entity)
        return
    end
    endTalk()
    talk = Talk:open(entity)
    interaction.rememberTalk(entity)
end

-- Attacks the foe of the current task with the next skill. After that, the hero continues with the first skill.
local function attack(foe)
    local number = current.nextSkill
    current.nextSkill, current.distance = FIRST_SKILL, getSkillDistance(FIRST_SKILL, foe)
    -- The skill of a transformed hero has a cooldown, for which the hero must wait.
    if not hero.canUseSkill(number) then return end
    current.lastSkill, current.isRepeated = number, false
    local isAccepted = hero.useSkill(number, foe)
    if not isAccepted then current = nil end
end

-- Does what is possible with the entity of the current task.
local function act()
    local entity = current.entity
    if target.isFoe(entity) then
        attack(entity)
        return
    end

    current = nil
    if helping.isNeeded(entity) then helping.start(entity) end
    if riding.hasFreeSeat(entity) then riding.sitBehind(entity) end
    if IS_ITEM[entity.kind] then items.take(entity) end
    if entity.kind == entities.DOODAD then
        local isKite = kites.tryTake(entity)
        if not isKite then blessings.touchStone(entity) end
    end
    if entity.kind == entities.NPC then
        actions.start({ allowedStates = actions.STANDING, try = function() startTalk(entity) end })
    end
end

-- Refuses the player's input if the hero is defeated. Returns whether it is.
local function refuseIfDefeated()
    local isDefeated = entities.isDefeated(entities.getHero())
    if isDefeated then actions.refuse() end
    return isDefeated
end

local function isDead(entity) return entity.isDead == true end

-- Starts a new task. This ends everything else that the hero was doing. Movement keys that are still held have no
-- effect until the task is done.
local function start(newTask)
    endTalk()
    hero.steer(0, 0)
    actions.cancel()
    current = newTask
    current.wasDead = current.entity ~= nil and isDead(current.entity)
    task.step()
end

-- Continues the fight if the hero is already attacking a foe with the first skill. Returns false otherwise.
local function tryRepeatAttack(foe)
    if not current or current.entity ~= foe or current.lastSkill ~= FIRST_SKILL then return false end
    current.isRepeated = true
    return true
end

-- Lets the hero walk to an entity, and do there what is possible. If nothing is, the player reads why.
function task.approach(entity)
    if not items.isAvailable(entity) then
        local owner = entities.all[entity.owner]
        reasons.show(owner and texts.ownedBy:format(owner.name) or texts.notYours)
        return
    end
    if kites.isBelowHero(entity) then
        reasons.show(texts.kiteOnlyUp)
        return
    end
    if entity.kind == entities.DROP then target.extendVictory() end
    -- The hero is already taking it.
    if bending.getTarget() == entity then return end
    if refuseIfDefeated() then return end
    local isRepeated = tryRepeatAttack(entity)
    if isRepeated then return end

    local canBeTarget = not IS_ITEM[entity.kind] and entity.kind ~= entities.DOODAD and not helping.isNeeded(entity)
    if canBeTarget then target.choose(entity) end

    local distance = REACH
    if target.isFoe(entity) then
        distance = getSkillDistance(FIRST_SKILL, entity)
    elseif entity.kind == entities.NPC and riding.isRiding(entities.getHero()) then
        distance = riding.WIDTH / STOP_PART
    end
    start({ entity = entity, nextSkill = FIRST_SKILL, distance = distance })
end

-- Returns whether the hero can do anything with an entity, or whether the player can read why not. Clicks on other
-- entities, such as the squire, count for what is behind them.
function task.isPossible(entity)
    local isInteresting = interaction.isPossible(entity) or target.isFoe(entity) or entity.kind == entities.DROP
    return isInteresting and (not entity.isDead or helping.isNeeded(entity))
end

-- Returns whether the entity of the current task still exists, and hasn't died or got up since the beginning.
local function isUnchanged(entity) return isDead(entity) == current.wasDead and entities.all[entity.id] == entity end

-- Returns the entity to which the hero walks or which it attacks, or nil.
function task.getEntity()
    local entity = current and current.entity
    return entity and isUnchanged(entity) and entity or nil
end

-- Returns the entity to which the hero walks or which it attacks if it is a foe. Otherwise returns nil.
function task.getFoe()
    local entity = task.getEntity()
    return entity and target.isFoe(entity) and entity or nil
end

-- Returns the position to which the hero walks, or nil.
function task.getPosition() return current and current.position end

function task.isActive() return current ~= nil end

function task.stop() current = nil end

-- Ends the task if it is a fight, for example because the player has rolled away.
function task.stopFighting()
    if task.getFoe() then current = nil end
end

-- Returns whether the player turns the hero to its foes. Otherwise the hero turns by itself.
local function isAimedByPlayer() return settings.get("lock") == 0 end

-- Uses a skill in the hero's direction.
local function attackAhead(number)
    local entity, isAimed = nil, true
    local isAccepted = hero.useSkill(number, entity, isAimed)
    current = isAccepted and { isAimedByPlayer = true } or nil
end

-- Tells the player why the hero hasn't attacked the foe for whom a skill was probably meant.
local function explainMissingFoe(foe, skill)
    -- Another skill may have a longer range.
    local text = target.canReach(foe) and texts.tooFar or texts.noWay
    local skillTexts = texts.skills[skill.id] or { skill.name }
    reasons.show(text:format(foe.name, skillTexts[1]))
end

-- Uses a skill although the hero can't attack any foe. Only the first skill is possible then, and not from a horse. For
-- other skills, the player reads why not. "missedFoe" is the foe for whom the skill was probably meant, or nil.
local function useSkillWithoutFoe(number, missedFoe, hasWon)
    local heroEntity, skill = entities.getHero(), hero.getSkill(number)
    -- For a passenger, "hero.useSkill" tells the player why it isn't possible.
    local canTry = number == FIRST_SKILL and (not riding.isRiding(heroEntity) or entities.isPassenger(heroEntity))
    if canTry then
        hero.useSkill(number, nil)
        -- The player may not have meant any foe. It is only certain if the foe is the target, and the hero isn't steered.
        local canExplain = missedFoe and not hasWon and not hero.isSteered()
        if canExplain and missedFoe == target.get() then explainMissingFoe(missedFoe, skill) end
    elseif hasWon then
        -- The player has probably pressed the key once too often, and needs no explanation.
        actions.refuse()
    elseif missedFoe then
        explainMissingFoe(missedFoe, skill)
    else
        actions.refuse(texts.noFoe)
    end
end

-- Uses a skill against the best foe, who can be some steps away. While the player steers the hero, the hero doesn't
-- walk to foes by itself, and attacks immediately. "hasWon" is true right after a fight. Then the hero doesn't walk to
-- other foes either.
local function useSkillAgainstFoe(number, hasWon)
    local skill, isSteered = hero.getSkill(number), hero.isSteered()
    local distance = isSteered and skill.range or skill.range * SKILL_RANGE_PART
    local canWalk = not isSteered and not hasWon
    local foe, missedFoe = target.findFoe(distance, canWalk, skill)
    if foe and not isSteered then
        start({ entity = foe, nextSkill = number, distance = distance + entities.getExtraRadius(foe) })
        return
    end

    current = nil
    if foe then
        hero.useSkill(number, foe)
    else
        useSkillWithoutFoe(number, missedFoe, hasWon)
    end
end

-- Called when the player presses the key of a skill. Right after a fight, this takes the foe's loot, and doesn't lead
-- to other foes: the player may only have pressed the key once too often. If the player aims, the hero uses the skill
-- immediately and in its current direction.
function task.useSkill(number)
    if refuseIfDefeated() then return end
    local hasWon, isAimed = target.hasWon(), isAimedByPlayer()
    local loot = hasWon and not hero.isSteered() and not isAimed and interaction.findLoot()
    if loot then
        if not current or current.entity ~= loot then task.approach(loot) end
        return
    end

    -- A refused skill doesn't interrupt the current task.
    if not hero.canUseSkill(number) then
        actions.refuse(not hero.getSkill(number) and texts.ramLimits or nil)
        return
    end

    if number == FIRST_SKILL and task.getFoe() and not actions.isWaiting() then
        local isRepeated = tryRepeatAttack(current.entity)
        if isRepeated then return end
    end
    if isAimed then
        attackAhead(number)
    else
        useSkillAgainstFoe(number, hasWon)
    end
end

-- Selects the next foe in the player's view. If no foe is visible, selects one nearby. During a fight, the hero attacks
-- the new foe.
function task.selectNextFoe()
    local previous = target.get()
    local hasChanged = target.selectNext(task.getFoe() ~= nil)
    if hasChanged then
        if task.getFoe() then task.approach(target.get()) end
    elseif previous and target.isFoe(previous) then
        actions.refuse()
    else
        -- This makes the best foe nearby the target, even if the hero would have to walk there.
        local distance, canWalk = 0, true
        local foe = target.findFoe(distance, canWalk)
        if not foe then reasons.show(texts.noFoe) end
    end
end

-- Lets the hero walk to a position, or as near as possible. Returns what "task.getPosition" returns during this task.
function task.walkTo(x, y, z)
    local position = { x = x, y = y, z = z }
    start({ position = position })
    return position
end

-- Returns the position where the hero stops to attack a foe above or below a cliff. Returns nil if there is no cliff, or
-- if the hero must take the long path.
local function findStopAtCliff(heroEntity, entity)
    if not target.isFoe(entity) then return nil end
    -- If the hero can already attack from here, it only walks because it must step aside.
    if canAttackAcrossCliff(entity) then return spacing.findFreePoint(heroEntity) or heroEntity end
    return target.findAttackPointAtCliff(entity, hero.getSkill(current.nextSkill))
end

-- Returns a free position in front of an entity where the hero stops. If the hero can't get there, returns the entity's
-- own position.
local function findStopBefore(heroEntity, entity)
    local position = spacing.findPointBefore(heroEntity, entity, current.distance * STOP_PART)
    local pathEnd = paths.findEnd(heroEntity, position)
    local isGood = paths.isWithinReach(pathEnd, position, MIN_MOVEMENT) and paths.isWithinReach(pathEnd, entity, current.distance)
    return isGood and position or entity
end

-- Lets the hero walk to the entity of the current task. If there is no path, the task ends, and the player reads why.
local function walkToEntity(heroEntity, entity)
    current.pathTarget = { x = entity.x, z = entity.z }
    local position = findStopAtCliff(heroEntity, entity)
    if not position then
        local hasPath = paths.hasPath(heroEntity, entity, current.distance)
        if not hasPath then
            current = nil
            hero.stop()
            reasons.show(texts.noWay:format(entity.name))
            return
        end
        position = findStopBefore(heroEntity, entity)
    end

    local isWalking = hero.walkTo(position.x, position.y, position.z)
    if not isWalking then current = nil end
end

-- Returns whether the hero is as near to the position of the current task as it can get.
local function hasArrived(heroEntity)
    local pathEnd = paths.findEnd(heroEntity, current.position)
    return entities.getDistance(heroEntity, pathEnd) < ARRIVAL_DISTANCE
end

-- Continues the walk to a position after interruptions. Ends the task if the hero has arrived, or doesn't come nearer.
local function continueWalk(heroEntity)
    if current.pathStart then
        if heroEntity.state ~= entities.STANDING then return end
        local hasMoved = entities.getDistance(heroEntity, current.pathStart) >= MIN_MOVEMENT
        if not hasMoved or hasArrived(heroEntity) then
            current = nil
            return
        end
    end
    current.pathStart = { x = heroEntity.x, z = heroEntity.z }
    hero.walkTo(current.position.x, current.position.y, current.position.z)
end

-- Returns whether the hero must step aside before it acts.
local function mustStepAside(heroEntity, entity)
    -- Between a guardian's feet, the player can't see the hero.
    local isWalking = current.pathTarget ~= nil
    if not isWalking and spacing.isHidden(heroEntity, entity) then return true end

    -- The hero doesn't stop inside another player. If it needn't walk at all, it only makes room for a talk.
    local makesRoom = isWalking or entity.kind == entities.NPC
    local canStepAside = makesRoom and isNearEnough(heroEntity, entity) and (current.sidestepCount or 0) < MAX_SIDESTEPS
    return canStepAside and spacing.mustMakeRoom(heroEntity)
end

-- Returns whether the player wants another attack.
local function isRepeating()
    return current.isRepeated or pointer.isPressed() or Engine.Input.GetKey(Engine.Key.D1)
end

-- Ends the task because its entity has died, got up or gone. If the player has pressed again, the hero takes the loot
-- as soon as its last attack ends.
local function endWithoutEntity()
    local isRepeated = current.isRepeated
    current = nil
    if not isRepeated then return end
    actions.start({ allowedStates = actions.STANDING, try = function()
        local loot = interaction.findLoot()
        if loot then task.approach(loot) end
    end })
end

-- Ends the task if the hero was defeated, or if the task's entity has died, got up or gone.
local function checkEntity(heroEntity, entity)
    entities.updatePosition(entity)
    if entities.isDefeated(heroEntity) then
        current = nil
    elseif not isUnchanged(entity) then
        endWithoutEntity()
    end
end

-- Continues the task with an entity: the hero steps aside, acts, or walks nearer.
local function continueWithEntity(heroEntity, entity)
    if mustStepAside(heroEntity, entity) then
        walkToEntity(heroEntity, entity)
        if current then
            current.waitUntil = Engine.Time.ExactNow + SIDESTEP_DURATION
            current.sidestepCount = (current.sidestepCount or 0) + 1
        end
        return
    end

    if isNearEnough(heroEntity, entity) then
        if current.pathTarget then hero.stop() end
        current.pathTarget = nil
        if entity.kind ~= entities.NPC or canTalk() then act() end
        return
    end

    local needsPath = not current.pathTarget or heroEntity.state == entities.STANDING
        or entities.getDistance(current.pathTarget, entity) > MIN_MOVEMENT
    if needsPath then walkToEntity(heroEntity, entity) end
end

-- Continues the task. Runs in each frame, also while a window is open.
function task.step()
    target.keep(task.isTalking() and talk.entity or task.getEntity())
    if not current then return end
    local heroEntity, entity = entities.getHero(), current.entity
    if entity then checkEntity(heroEntity, entity) end
    -- The hero's attacks can also hit other foes, who would become the target otherwise.
    if task.getFoe() then target.choose(entity) end
    if not current or actions.isWaiting() or Engine.Time.ExactNow < (current.waitUntil or 0) then return end

    if current.position then
        continueWalk(heroEntity)
        return
    end

    local hasAttacked = current.lastSkill or current.isAimedByPlayer
    if hasAttacked then
        if heroEntity.state == entities.ATTACKING then return end
        if not isRepeating() then
            current = nil
            return
        end
    end
    if current.isAimedByPlayer then
        if hero.canUseSkill(FIRST_SKILL) then attackAhead(FIRST_SKILL) end
        return
    end
    continueWithEntity(heroEntity, entity)
end

events.listen(events.HERO_REMOVED, task.stop)

-- A hero who was defeated or has got up has no task.
local function reset(id)
    if id ~= entities.heroId then return end
    task.stop()
    actions.cancel()
    hero.stop()
end

events.listen(events.ENTITY_DEFEATED, reset)
events.listen(events.ENTITY_REVIVED, reset)

return task
