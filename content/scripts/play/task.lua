-- The hero's way to a place or to somebody, and what he does there: he strikes foes, and talks with people. Each press is worth a blow
-- and what follows it by itself. Who wants more presses again, or keeps button or key down.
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

-- Metres from which one talks or picks up, and by which he must have moved for another way to be sought.
local NEAR, MOVED = 2, 0.5
local TAKING = { [entities.PLANT] = true, [entities.DROP] = true }
-- Part of a skill's reach from which it is used.
local REACH = 0.8
-- Part of the distance from which he acts, at which he stops.
local CLOSE = 0.9
-- Seconds that he takes to step out from between a guardian's feet, or from where a friend stands, and how often he tries that.
local STEPPING, TRIES = 0.35, 3
-- Metres from a place at which he is there.
local THERE = 0.3
-- The key of the skill that one uses again and again. Here they are numbers from 1 on, not the codes of "controls".
local FIRST = 1

local task = {}
-- To whom he goes, from how near he acts, the keys of the skills with which he strikes next and has struck last, whether the player has
-- pressed again since, whether that one lay there, and how often he has stepped aside there; or only the place; or that he strikes
-- where he looks.
local goal
-- Where that one was when the way was sought, or he himself on his way to a place; nil while he doesn't walk.
local sought
-- The last conversation.
local talk

-- Some beasts can't strike, and nor can he in their shape.
local function reach(key, foe)
    local skill = hero.getSkill(key)
    return (skill and skill.reach * REACH or 0) + entities.getExtraRadius(foe)
end

-- Where he stands to strike a foe up or down a cliff; nil where he needn't, or can't.
local function overCliff(entity) return target.isFoe(entity) and target.findCliffEdge(entity, hero.getSkill(goal.key)) end

-- Whether he acts from where he is.
local function isThere(own, entity) return paths.isWithinReach(own, entity, goal.near) or overCliff(entity) == own end

local function endTalk()
    if talk then talk:close() end
    talk = nil
end

function task.isTalking() return talk ~= nil and talk.object ~= nil end

-- A talk waits until the player has written, or closed what he looks at.
local function canTalk() return window.isBaseOnTop() and not keys.isTyping() end

-- He may have begun to write while his hero was still coming to rest.
local function converse(entity)
    if not canTalk() then
        task.approach(entity)
        return
    end
    endTalk()
    talk = Talk:open(entity)
    interaction.rememberTalk(entity)
end

local function act()
    local entity = goal.entity
    if target.isFoe(entity) then
        -- The others rest afterwards. He fights on with the first, each time when a blow is over. A beast's own rests, too: he waits.
        local key = goal.key
        goal.key, goal.near = FIRST, reach(FIRST, entity)
        if not hero.canUseSkill(key) then return end
        goal.last, goal.isAgain = key, false
        if not hero.useSkill(key, entity) then goal = nil end
        return
    end
    goal = nil
    if helping.isNeeded(entity) then helping.start(entity) end
    if riding.hasFreeSeat(entity) then riding.sitBehind(entity) end
    if TAKING[entity.kind] then items.take(entity) end
    if entity.kind == entities.DOODAD and not kites.tryTake(entity) then blessings.touchStone(entity) end
    if entity.kind == entities.NPC then actions.start({ from = actions.STANDING, try = function() converse(entity) end }) end
end

-- A shade has no hands: the window says so.
local function isShade()
    local isFallen = entities.isDefeated(entities.getHero())
    if isFallen then actions.refuse() end
    return isFallen
end

local function isDown(entity) return entity.isDead == true end

-- Comes before whatever he was about. Keys by which he is still led wait until he is done.
local function begin(errands)
    endTalk()
    hero.steer(0, 0)
    actions.cancel()
    goal, sought = errands, nil
    goal.isDown = goal.entity ~= nil and isDown(goal.entity)
    task.step()
end

-- Whether he strikes at somebody already, with the first skill. He goes on then, as soon as a blow is over.
local function strikeAgain(entity)
    if not goal or goal.entity ~= entity or goal.last ~= FIRST then return false end
    goal.isAgain = true
    return true
end

function task.approach(entity)
    if not items.isAvailable(entity) then
        local owner = entities.all[entity.owner]
        reasons.show(owner and texts.theirs:format(owner.name) or texts.notYours)
        return
    end
    if kites.isBelowHero(entity) then
        reasons.show(texts.liftsUp)
        return
    end
    if entity.kind == entities.DROP then target.extendVictory() end
    -- It is his in a moment.
    if bending.getTarget() == entity or isShade() or strikeAgain(entity) then return end
    if not TAKING[entity.kind] and entity.kind ~= entities.DOODAD and not helping.isNeeded(entity) then target.choose(entity) end
    local near = entity.kind == entities.NPC and riding.isRiding(entities.getHero()) and riding.WIDTH / CLOSE or NEAR
    begin({ entity = entity, key = FIRST, near = target.isFoe(entity) and reach(FIRST, entity) or near })
end

-- Whether he can do anything with somebody, or reads why he can't. A click on others, such as his squire, or a player who doesn't
-- offer him a seat, means what lies behind them.
function task.isPossible(entity)
    local isAny = interaction.isPossible(entity) or target.isFoe(entity) or entity.kind == entities.DROP
    return isAny and (not entity.isDead or helping.isNeeded(entity))
end

-- Whether that one is still there, and as he was: who falls meanwhile, or gets up, is another matter.
local function isSame(entity) return isDown(entity) == goal.isDown and entities.all[entity.id] == entity end

-- To whom he goes; nil for nobody.
function task.getEntity()
    local entity = goal and goal.entity
    return entity and isSame(entity) and entity or nil
end

-- At whom he strikes, or runs to do so; nil for nobody.
function task.getFoe()
    local entity = task.getEntity()
    return entity and target.isFoe(entity) and entity or nil
end

-- The place to which he walks; nil for none.
function task.getPosition() return goal and goal.place end

function task.isActive() return goal ~= nil end
function task.stop() goal = nil end

-- Whoever rolls out of a fight isn't to run back into it by himself.
function task.stopFighting()
    if task.getFoe() then goal = nil end
end

-- Whether the player himself turns the hero to whom he wants to strike.
local function isAimer() return settings.get("lock") == 0 end

local function strikeAhead(key) goal = hero.useSkill(key, nil, true) and { isAhead = true } or nil end

-- Uses the skill of a key against the foe whom the player means, who may stand some steps away. Whom the player leads doesn't go there
-- by himself, and strikes at once. Only the first is used into the air, and nobody gets off his horse for that. Right after a fight each
-- takes what the foe has left, and leads to nobody far away: the player may only have pressed it once too often. For who aims himself all
-- go where the hero looks, at once, and lead to nobody.
function task.useSkill(key)
    if isShade() then return end
    local isLed, isOver, isAimed = hero.isSteered(), target.hasWon(), isAimer()
    local loot = isOver and not isLed and not isAimed and interaction.findLoot()
    if loot then
        if not goal or goal.entity ~= loot then task.approach(loot) end
        return
    end
    -- What he is about goes on.
    if not hero.canUseSkill(key) then
        actions.refuse(not hero.getSkill(key) and texts.beast or nil)
        return
    end
    if key == FIRST and task.getFoe() and not actions.isWaiting() and strikeAgain(goal.entity) then return end
    if isAimed then return strikeAhead(key) end
    local skill = hero.getSkill(key)
    local near = isLed and skill.reach or skill.reach * REACH
    local foe, isMet = target.findFoe(near, not isLed and not isOver, skill)
    if isMet and not isLed then
        begin({ entity = foe, key = key, near = near + entities.getExtraRadius(foe) })
        return
    end
    goal = nil
    local own = entities.getHero()
    -- Who rides behind somebody reads that he does.
    local isIntoAir = key == FIRST and (not riding.isRiding(own) or entities.isPassenger(own))
    if isMet or isIntoAir then hero.useSkill(key, isMet and foe or nil) end
    if isMet then return end
    -- Who strikes the air may not even see anybody.
    if foe and not isOver and (not isIntoAir or not isLed and foe == target.get()) then
        -- He may stand right beside somebody huge, whom only this skill doesn't reach.
        reasons.show((target.canReach(foe) and texts.tooFar or texts.noWay):format(foe.name, (texts.skills[skill.id] or { skill.name })[1]))
    elseif not isIntoAir then
        actions.refuse(not isOver and texts.noFoe or nil)
    end
end

-- Has the next foe in view; where none is seen, one who is near.
function task.selectNextFoe()
    local last = target.get()
    if target.selectNext(task.getFoe() ~= nil) then
        if task.getFoe() then task.approach(target.get()) end
    elseif last and target.isFoe(last) then
        actions.refuse()
    else
        local _, isMet = target.findFoe(0, true)
        if not isMet then reasons.show(texts.noFoe) end
    end
end

-- To a place, or as near as he gets, where he has nothing else to do. Gives back what "errand.place" answers until he does something else.
function task.walkTo(x, y, z)
    local place = { x = x, y = y, z = z }
    begin({ place = place })
    return place
end

-- Sets out for whom he wants to meet, or says that no way leads there.
local function go(own, entity)
    sought = { x = entity.x, z = entity.z }
    local edge = overCliff(entity)
    if edge then
        edge = edge == own and spacing.findFreePoint(own) or edge
        if not hero.walkTo(edge.x, edge.y, edge.z) then goal = nil end
        return
    end
    local last = paths.findEnd(own, entity)
    if not paths.isWithinReach(last, entity, goal.near) then
        goal = nil
        hero.stop()
        reasons.show(texts.noWay:format(entity.name))
        return
    end
    -- Bodies keep apart. What stands between he goes round.
    local place = spacing.findPointBefore(own, entity, goal.near * CLOSE)
    last = paths.findEnd(own, place)
    if not paths.isWithinReach(last, place, MOVED) or not paths.isWithinReach(last, entity, goal.near) then place = entity end
    if not hero.walkTo(place.x, place.y, place.z) then goal = nil end
end

-- He goes on after whatever came in between, as long as that brings him on.
local function walkOn(own)
    if sought then
        if own.state ~= entities.STANDING then return end
        if entities.getDistance(own, sought) < MOVED or entities.getDistance(own, paths.findEnd(own, goal.place)) < THERE then
            goal = nil
            return
        end
    end
    sought = { x = own.x, z = own.z }
    hero.walkTo(goal.place.x, goal.place.y, goal.place.z)
end

-- Whether nobody would see him there, or friends would stand in one another. In a fight nobody steps aside who needn't walk.
local function mustStep(own, entity)
    if not sought and (entity.kind ~= entities.NPC or spacing.isHidden(own, entity)) then return spacing.isHidden(own, entity) end
    return isThere(own, entity) and (goal.steps or 0) < TRIES and spacing.isTaken(own)
end

-- Whether the player wants more blows than he has pressed for.
local function isInsisting() return goal.isAgain or pointer.isPressed() or Engine.Input.GetKey(Engine.Key.D1) end

-- Whom he strikes has fallen, or gone. If the player has pressed for another blow, he takes what that one has left instead, once he may
-- leave the last one.
local function endFight()
    local isAgain = goal.isAgain
    goal = nil
    if not isAgain then return end
    actions.start({ from = actions.STANDING, try = function()
        local loot = interaction.findLoot()
        if loot then task.approach(loot) end
    end })
end

-- Each frame, also while the player writes or looks something up: what he began goes on.
function task.step()
    target.keep(task.isTalking() and talk.entity or task.getEntity())
    if not goal then return end
    local own, entity = entities.getHero(), goal.entity
    if entity then entities.updatePosition(entity) end
    if entity and entities.isDefeated(own) then
        goal = nil
    elseif entity and not isSame(entity) then
        endFight()
    end
    -- His blows may meet others on the way.
    if task.getFoe() then target.choose(entity) end
    if not goal or actions.isWaiting() or Engine.Time.ExactNow < (goal.rests or 0) then return end
    if goal.place then
        walkOn(own)
        return
    end
    if goal.last or goal.isAhead then
        if own.state == entities.ATTACKING then return end
        if not isInsisting() then
            goal = nil
            return
        end
    end
    if goal.isAhead then return hero.canUseSkill(FIRST) and strikeAhead(FIRST) end
    if mustStep(own, entity) then
        go(own, entity)
        if goal then goal.rests, goal.steps = Engine.Time.ExactNow + STEPPING, (goal.steps or 0) + 1 end
    elseif isThere(own, entity) then
        if sought then hero.stop() end
        sought = nil
        if entity.kind ~= entities.NPC or canTalk() then act() end
    elseif not sought or own.state == entities.STANDING or entities.getDistance(sought, entity) > MOVED then
        go(own, entity)
    end
end

events.listen(events.HERO_REMOVED, task.stop)
-- Who gets up again begins anew, whatever he wanted before he fell, or as he lay there or went as a shade.
local function beginAnew(id)
    if id ~= entities.heroId then return end
    task.stop()
    actions.cancel()
    hero.stop()
end

events.listen(events.ENTITY_DEFEATED, beginAnew)
events.listen(events.ENTITY_REVIVED, beginAnew)

return task
