-- Whom the player has in view: the being that he clicked last, struck, or chose by key.
local entities = require("entities")
local clicks = require("clicks")
local events = require("events")
local hero = require("play.hero")
local place = require("place")
local visibility = require("visibility")
local paths = require("paths")

-- Who is farther away, in metres, is forgotten, and not found. Whoever only talks is so as soon as the hero goes so far from him.
local FARTHEST, LEAVING = 25, 4
-- From so near he strikes whoever stands there.
local NEAR = 3
-- From so near he finds somebody whom the player doesn't see.
local FINDS = 10
-- Metres that he runs by himself to another one while he fights.
local RUN = 12
-- Of a beast: metres to its middle, and how far from there one may click. It is longer than what the client takes for it, and walks on
-- while the player aims.
local MIDDLE, WIDE = 0.7, 0.9

-- Seconds after a blow in which the fight goes on and whoever struck the hero comes before those who are nearer, and after a choice in
-- which the chosen one comes before whoever stands right there.
local ANGRY, MEANT = 5, 5
-- Seconds after which he is forgotten with whom the hero does nothing.
local IDLE = 10
-- Metres by which a foe may be farther away whom a friend fights, and still come first.
local SHARED = 4
-- Seconds after a fight in which the player may still press its keys.
local AFTER = 2.5

local target = {}
-- And how near the hero has come to him, when the player meant him last, and when the hero was last about something with him.
local chosen, nearest, meant, busy = nil, nil, 0, 0
-- When the last one fell whom he had fought; long ago once the player has chosen another.
local won = -AFTER

local function isNear(entity) return entities.getDistance(entities.getHero(), entity) < FARTHEST end

-- The player has just chosen him, or the hero is on his way to him.
local function isMeant() return Engine.Time.ExactNow - meant < MEANT end

local function isLeft(entity)
    if Engine.Time.ExactNow - math.max(busy, entity.fought or 0) > IDLE then return true end
    if not isNear(entity) or entity.kind ~= entities.NPC then return not isNear(entity) and not isMeant() end
    local distance = entities.getDistance(entities.getHero(), entity)
    nearest = math.min(nearest, distance)
    return distance > nearest + LEAVING
end

-- Where the server decides, nobody can strike those whom scripts have brought.
function target.isFoe(entity)
    return entity.kind == entities.MONSTER and (entity.id < entities.FIRST_CLIENT_ID or place.isClientControlled())
end

-- Nil when there is nobody.
function target.get()
    if chosen and (entities.all[chosen.id] ~= chosen or chosen.isDead or not entities.getHero() or isLeft(chosen)) then
        chosen = nil
    end
    return chosen
end

-- Shows him somebody whom he may mean next.
function target.suggest(entity) chosen, nearest, busy = entity, math.huge, Engine.Time.ExactNow end

function target.choose(entity)
    target.suggest(entity)
    meant, won = Engine.Time.ExactNow, -AFTER
end

-- The hero is about something with somebody, who stays in view if he is.
function target.keep(entity)
    if entity == chosen then busy = Engine.Time.ExactNow end
end

-- Another player is seen in the window too, while no foe is.
function target.lookAt(entity)
    local last = target.get()
    if entity.kind == entities.PLAYER and not (last and target.isFoe(last)) then target.choose(entity) end
end

-- Where the hero stands to strike somebody up or down a cliff with a skill: where he is, or a few steps on. Nil where he goes round.
function target.findCliffEdge(entity, skill)
    return skill and paths.findAttackPointAtCliff(entities.getHero(), entity, skill.reach)
end

-- Whether a skill, or else the hero's first one, reaches somebody, or a way leads there, and not a long one round a cliff.
function target.canReach(entity, skill)
    local own = entities.getHero()
    skill = skill or hero.getSkill(1)
    if skill and paths.isWithinReach(own, entity, skill.reach) then return true end
    return paths.isReachable(own, entity, NEAR) or target.findCliffEdge(entity, skill) ~= nil
end

-- The foes whom the hero can get at with a skill, or else with the first one: those who strike him, then the others, the nearest
-- first. Friends stay together.
local function findFoes(skill)
    local own, found, now = entities.getHero(), {}, Engine.Time.ExactNow
    local function rank(entity)
        if entity.struck and now - entity.struck < ANGRY then return entities.getDistance(own, entity) - FARTHEST end
        return entities.getDistance(own, entity) - (entity.shared and now - entity.shared < ANGRY and SHARED or 0)
    end
    for _, entity in pairs(entities.all) do
        if target.isFoe(entity) and not entity.isDead and isNear(entity) and target.canReach(entity, skill) then
            found[#found + 1] = entity
        end
    end
    table.sort(found, function(a, b) return rank(a) < rank(b) end)
    return found
end

local function isWithin(foe, distance) return entities.getDistance(entities.getHero(), foe) < distance + entities.getExtraRadius(foe) end

-- Whether he could strike somebody with a skill from where he stands, so many metres away or up or down a cliff.
local function isInReach(foe, skill, reach)
    return isWithin(foe, reach) or target.findCliffEdge(foe, skill) == entities.getHero()
end

-- The foe whom a click hardly missed that ends at a place: of several the one before the others.
function target.findClicked(x, y, z)
    local eye, found, least = Engine.Camera.Main.Transform.Position, nil, math.huge
    entities.updateAllPositions()
    for _, entity in pairs(entities.all) do
        local away = (entity.x - eye.X) ^ 2 + (entity.z - eye.Z) ^ 2
        if target.isFoe(entity) and not entity.isDead and away < least and
            clicks.passesNear(x, y, z, entity.x, entity.y + MIDDLE, entity.z, WIDE) then
            found, least = entity, away
        end
    end
    return found
end

-- Of the foes in the picture, the one that comes after this one; after the last, the first. False when there is no other. Who is
-- fighting leaves that for nobody far away.
function target.selectNext(isFighting)
    local from, foes = target.get(), {}
    local following = 1
    for _, entity in ipairs(findFoes()) do
        if visibility.isOnScreen(entity) and (not isFighting or isWithin(entity, RUN)) then foes[#foes + 1] = entity end
        if entity == from then following = #foes + 1 end
    end
    local found = foes[following] or foes[1]
    if not found or found == from then return false end
    target.choose(found)
    return true
end

local function find(foes, isFound)
    for _, foe in ipairs(foes) do
        if isFound(foe) then return foe end
    end
end

-- For a blow of a skill that is used from so near: whom the player has just chosen; whoever stands within reach; and if the hero runs
-- there by himself, the chosen one, or else the first who is near, or in the picture if none was chosen. That one is the chosen one from
-- now on. To whom the player has just chosen he runs wherever a click would lead him. Where there is nobody, the one whom the player may
-- have meant, chosen or in the picture, and false.
function target.findFoe(reach, runs, skill)
    local foe, foes = target.get(), findFoes(skill)
    if foe and not target.isFoe(foe) then foe = nil end
    local function isReached(other) return isInReach(other, skill, reach) end
    -- Nobody leaves a hill for a blow who strikes from there with a click.
    local isLed = foe and runs and isMeant() and not target.findCliffEdge(foe, hero.getSkill(1))
    local isMet = foe and (isLed or (runs or isReached(foe)) and target.canReach(foe, skill))
    if isMet and (isReached(foe) or isMeant()) then return foe, true end
    local found = find(foes, isReached) or isMet and foe or
        runs and find(foes, function(other) return isWithin(other, FINDS) or not foe and visibility.isOnScreen(other) end)
    if not found then return foe or find(foes, function(other) return visibility.isOnScreen(other) end), false end
    chosen, busy = found, Engine.Time.ExactNow
    return found, true
end

-- The foe to whom the shortest way leads, where there is nobody to whom the hero would run by himself; else nil.
function target.findFarFoe()
    if find(findFoes(), function(foe) return isWithin(foe, FINDS) or visibility.isOnScreen(foe) end) then return nil end
    local own, found, least = entities.getHero(), nil, math.huge
    entities.updateAllPositions()
    for _, entity in pairs(entities.all) do
        if target.isFoe(entity) and not entity.isDead then
            local last, long = paths.measure(own, entity)
            if long < least and paths.isWithinReach(last, entity, NEAR) then found, least = entity, long end
        end
    end
    return found
end

-- Whether the hero and somebody who is near have just exchanged blows.
function target.isOpponent(entity)
    return entity.fought ~= nil and not entity.isDead and Engine.Time.ExactNow - entity.fought < ANGRY and isWithin(entity, FINDS)
end

-- Whom he fights: the chosen one, or else the nearest; nil in peace.
function target.getOpponent()
    local own, found = entities.getHero(), target.get()
    if not own or found and target.isOpponent(found) then return own and found end
    found = nil
    for _, entity in pairs(entities.all) do
        if target.isOpponent(entity) and (not found or entities.getDistance(own, entity) < entities.getDistance(own, found)) then
            found = entity
        end
    end
    return found
end

function target.isFighting()
    for _, entity in pairs(entities.all) do
        if target.isOpponent(entity) then return true end
    end
    return false
end

-- Whether the hero has just won a fight. Who still presses its keys means nobody far away.
function target.hasWon() return Engine.Time.ExactNow - won < AFTER and not target.isFighting() end

-- The player is still about what the fight has left.
function target.extendVictory()
    if target.hasWon() then won = Engine.Time.ExactNow end
end

-- Whom he fights is seen, whoever has begun. A blow that the chosen one is too far away for is meant for whom it meets.
events.listen(events.DAMAGE, function(hitter, id)
    local by, struck = entities.all[hitter], entities.all[id]
    if by and struck and by.kind == entities.PLAYER then struck.shared = Engine.Time.ExactNow end
    local isOwn, last = hitter == entities.heroId, target.get()
    local foe = entities.all[isOwn and id or id == entities.heroId and hitter or nil]
    if not foe or not target.isFoe(foe) then return end
    foe.fought = Engine.Time.ExactNow
    if foe.isDead then return end
    if not isOwn then foe.struck = foe.fought end
    local skill = hero.getSkill(1)
    if not last or not target.isFoe(last) or isOwn and not (skill and isInReach(last, skill, skill.reach)) then chosen = foe end
end)

events.listen(events.ENTITY_DEFEATED, function(id)
    local foe = entities.all[id]
    if foe.fought and Engine.Time.ExactNow - foe.fought < ANGRY then won = Engine.Time.ExactNow end
end)
events.listen(events.HERO_REMOVED, function() chosen = nil end)

return target
