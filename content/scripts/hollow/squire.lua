-- The squire, a second fighter at the hero's side. Online the server sends her along; who plays alone has another dancer.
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
local ROW = 1
-- Her own head and clothes, and her shield: rows of "magical_list".
local LOOKS = { 7, 8 }
-- The players' side. Whom the server sends along has one of her own, and her blows would hurt the hero.
local PLAYERS = 1
-- Metres from the hero at which she walks after him, and from his way to the side on which she does: where his lantern doesn't
-- float, unless a wall stands there.
local FOLLOWS, BESIDE = 4, 1.8
local NEXT = 0.3
-- Where the lantern floats beside a hero who stands, in metres along x, and how much room it has around it.
local LANTERN, ROOM = tables.parameter("guardFollow"), 1
-- Metres beside the player's view of him within which she would hide him, and before the camera within which her head would be huge.
local VIEW, HUGE = 0.9, 2.6
-- Seconds until she looks for a way after him again.
local LOOK = 0.3
-- Part of a skill's reach from which she uses it, part of that at which she stops, and seconds between two blows.
local NEAR, CLOSE, PAUSE = 0.8, 0.9, 2.4
-- Seconds until she has seen where a blow will land. Metres from there to where she is safe, between the places that she thinks of,
-- to the farthest one, and by which another is hardly farther, and in how many directions she looks.
local NOTICE, SAFE, STRIDE, FAR, HARDLY, WAYS = 0.35, 0.6, 0.6, 9, 1.2, 12
-- Degrees a second by which she turns to whom she tells something.
local TURN = 300
-- Seconds until she gets up again.
local DOWN = 9

local squire = {}
local id
-- When she strikes again, looks where the hero is, and gets up.
local rested, looks, rises = 0, 0, nil
-- When she has seen the blow that would meet her; nil for none.
local warned
-- How she lies there.
local FALLEN = { [entities.DYING] = true, [entities.LYING] = true }

local function now() return Engine.Time.ExactNow end

local function own() return entities.all[id] end

local function enter(came)
    id = came
    Kestrun.SceneHelper.GetEntityData(id).magicalList = LOOKS
    wrapper.OnSetEntityCampId(id, PLAYERS)
end

events.listen(events.ENTITY_ADDED, function(came)
    if entities.all[came].kind == entities.DEPUTY then enter(came) end
end)

-- Beside the hero, unless the server has sent her.
function squire.join()
    rested, rises = 0, nil
    if Kestrun.GlobalConstant.IS_NETWORK then return end
    local hero = entities.getHero()
    enter(wrapper.CreateEntity(entities.PLAYER, ROW, hero.x - BESIDE, hero.y, hero.z))
    Kestrun.SceneHelper.GetEntityData(id).coreData.nickName = texts.squire
end

local function choose()
    local row = tables.row("deputy", ROW)
    return skills.get(math.random(3) == 1 and row.skillIds[0] or row.normalSkillId)
end

local function getUp()
    rises = nil
    wrapper.PauseSM(id, false)
    wrapper.RoleRevive(id)
end

-- Whom the server has sent would fade like a beast once she lies there, and never get up.
local function lie(entity)
    if FALLEN[entity.state] then wrapper.PauseSM(id, true) end
    if not rises then
        rises = now() + DOWN
        messages.add(texts.squireRests)
    end
    if now() >= rises then getUp() end
end

local function isClear(place, hero)
    local isAside = (place.x - hero.x - LANTERN) ^ 2 + (place.z - hero.z) ^ 2 > ROOM ^ 2
    return isAside and not visibility.isInFrontOf(place, hero, VIEW) and not visibility.fillsView(place, HUGE)
end

-- Whether she is near him and in nobody's way, or will be when she stops. Where he gets up she may stand already.
local function isFine(place, hero)
    if not place then return false end
    local distance = entities.getDistance(place, hero)
    return distance >= spacing.WIDTH and distance < FOLLOWS and isClear(place, hero)
end

local function follow(entity, hero)
    local isNear = entities.getDistance(entity, hero) < FOLLOWS
    if isFine(entity, hero) or isNear and entity.state == entities.RUNNING and isFine(entity.way, hero) or now() < looks then return end
    looks = now() + LOOK
    local angle, aside = math.atan(entity.x - hero.x, entity.z - hero.z), entity.z < hero.z and BESIDE or -BESIDE
    for _, side in ipairs({ aside, -aside }) do
        local place = { x = hero.x + math.cos(angle) * side, y = hero.y, z = hero.z - math.sin(angle) * side }
        if isClear(place, hero) and paths.isWithinReach(paths.findEnd(hero, place), place, NEXT) then
            ai.walkTo(entity, place)
            return
        end
    end
    if not isNear then ai.walkTo(entity, entities.getPointBefore(entity, hero, BESIDE)) end
end

-- In a fight, but not to where a blow is about to land.
local function go(entity, place)
    if not attacks.willHit(place, 0) then ai.walkTo(entity, place) end
end

-- Whether she goes round her foe, out of the player's view of the hero.
local function clear(entity, hero, foe)
    if isClear(entity, hero) then return false end
    if entity.state == entities.RUNNING and entity.way and isClear(entity.way, hero) then return true end
    if now() < looks then return false end
    looks = now() + LOOK
    local function isOpen(place) return isClear(place, hero) and not attacks.willHit(place, 0) end
    local place = spacing.findPointBefore(entity, foe, entities.getDistance(entity, foe), isOpen)
    if not isOpen(place) then return false end
    ai.walkTo(entity, place)
    return true
end

-- The nearest place that the blow doesn't reach, and to which a way leads; one where she is in nobody's way if that is hardly farther.
local function findRefuge(entity, hero)
    local nearest, far
    for away = STRIDE, FAR, STRIDE do
        if nearest and away > far + HARDLY then break end
        for way = 0, WAYS - 1 do
            local angle = way * 2 * math.pi / WAYS
            local place = { x = entity.x + math.sin(angle) * away, y = entity.y, z = entity.z + math.cos(angle) * away }
            if not attacks.willHit(place, SAFE) and spacing.isFree(entity, place) and
                paths.isWithinReach(paths.findEnd(entity, place), place, NEXT) then
                if isClear(place, hero) then return place end
                nearest, far = nearest or place, far or away
            end
        end
    end
    return nearest
end

-- Whether she is busy with leaving a place where she would be struck, or has stopped on her way there. She has to see that first.
local function heed(entity, hero)
    local isOnWay = entity.state == entities.RUNNING and entity.way ~= nil
    local isBadWay = isOnWay and attacks.willHit(entity.way, 0)
    if not attacks.willHit(entity, 0) and not isBadWay then
        warned = nil
        return false
    end
    warned = warned or now() + NOTICE
    if now() < warned then return false end
    if isOnWay and not isBadWay then return true end
    local refuge = findRefuge(entity, hero)
    if refuge then ai.walkTo(entity, refuge) end
    return refuge ~= nil
end

-- Each frame; without a foe she goes with the hero.
function squire.step(foe)
    local entity, hero = own(), entities.getHero()
    if not entity or not hero then return end
    if entity.isDead then return lie(entity) end
    if ai.isAttacking(entity) or foe and heed(entity, hero) then return end
    -- It has walked over her on its way to the hero.
    local aside = foe and spacing.isHidden(entity, foe) and spacing.findFreePoint(entity, spacing.WIDTH)
    if aside then
        go(entity, aside)
    elseif foe and clear(entity, hero, foe) then
        return
    elseif foe and not warned and now() > rested then
        local skill = choose()
        local reach = skill.reach * NEAR + entities.getExtraRadius(foe)
        if entities.getDistance(entity, foe) > reach then
            go(entity, spacing.findPointBefore(entity, foe, reach * CLOSE, function(place) return isClear(place, hero) end))
        else
            ai.attack(entity, skill, foe)
            rested = now() + PAUSE
        end
    elseif not foe then
        follow(entity, hero)
    end
end

-- Turns to a hero who wants to hear something of her; false when she can't.
function squire.turnToHero()
    local entity, hero = own(), entities.getHero()
    if not entity or entity.isDead or entities.getDistance(entity, hero) > FOLLOWS then return false end
    wrapper.FaceToPoint(id, hero.x, entity.y, hero.z, true, TURN)
    return true
end

-- The fight is over: she has all her strength again, whoever won.
function squire.recover()
    if own() then getUp() end
end

-- The rings are about to be closed, and she is with the hero, however far ahead he rode.
function squire.moveToHero()
    local hero = entities.getHero()
    if own() and entities.getDistance(own(), hero) > FOLLOWS then wrapper.RolePosition(id, hero.x - BESIDE, hero.y, hero.z) end
end

function squire.setHidden(isHidden)
    if own() then wrapper.RoleHideState(id, isHidden) end
end

return squire
