-- The beasts of a player who plays alone, as the server leads them for all others: they graze about their homes, strike back
-- at whoever struck them, and run home when he is gone or has led them too far away. There they calm down, and only then
-- get their life back.
local entities = require("entities")
local events = require("events")
local homecoming = require("offline.returnPoint")
local ai = require("ai")
local spacing = require("spacing")
local skills = require("skills")
local tables = require("tables")
local paths = require("paths")

local wrapper = Kestrun.KxLuaWrapper
-- What each means is said in the server's "MonsterParameters.cs".
local get = tables.parameter

local ROAM, STROLL, PAUSE, PASSES = get("beastRoam"), get("beastStroll"), get("beastPause"), get("beastPasses")
local HESITATES, STRIKES, TURN = get("beastHesitates"), get("beastStrikes"), get("beastTurn")
local LEASH, ANSWERS, CALM, ANGER = get("beastLeash"), get("beastAnswers"), get("beastCalm"), math.tointeger(get("beastAnger"))

local beasts = {}
-- By id: its home (x, y, z), skill and speed, where it goes in peace ("goal") and how fast ("pace"), its foe and how far from home it
-- follows him, and when it does something again.
local minds = {}
-- Where there were beasts from the start, by their homes; those of test cases have none.
local known = {}

local function now() return Engine.Time.ExactNow end

local function rest(mind)
    mind.rested, mind.calms = now() + PAUSE * (0.5 + math.random()), now() + CALM
end

-- In peace it walks through nobody, whether he stands or lies there.
local function go(beast, mind, place, speed)
    mind.goal, mind.pace = place, speed
    local hero = entities.getHero()
    ai.walkTo(beast, hero and entities.getDetour(beast, hero, PASSES, place) or place, speed)
end

-- The client gives it its life back while it isn't upset.
local function setUpset(beast, mind, isUpset)
    if mind.isUpset == isUpset then return end
    mind.isUpset = isUpset
    wrapper.RoleFightState(beast.id, isUpset)
    if not isUpset then wrapper.RoleBuff(beast.id, ANGER, false) end
end

-- Whoever steps into it startles it, even while it is upset. Otherwise it stands still until it is calm.
local function roam(beast, mind)
    local isStartled = not spacing.isFree(beast, beast)
    if not isStartled and (mind.isUpset or now() <= mind.rested) then return end
    local isHome = entities.getDistance(beast, mind) < 2 * ROAM
    if isHome and not mind.grazes then return end
    local angle, away = math.random() * 2 * math.pi, mind.grazes and math.random() * ROAM or 0
    local place = { x = mind.x + math.sin(angle) * away, y = mind.y, z = mind.z + math.cos(angle) * away }
    if spacing.isFree(beast, place) then go(beast, mind, place, isHome and not isStartled and mind.speed * STROLL or mind.speed) end
end

local function graze(beast, mind)
    if mind.isUpset and entities.getDistance(beast, mind) > 2 * ROAM then
        go(beast, mind, mind, mind.speed)
    elseif beast.state == entities.RUNNING then
        -- He may have stepped into its way.
        go(beast, mind, mind.goal, mind.pace)
    end
    if beast.state ~= entities.STANDING then return rest(mind) end
    if now() > mind.calms then setUpset(beast, mind, false) end
    roam(beast, mind)
end

-- Some don't stand still between two blows. A long way round a cliff would lead them out of the fight.
local function circle(beast, mind)
    if mind.circle == 0 or beast.state ~= entities.STANDING or now() < mind.rested - mind.skill.rests + STRIKES then return end
    local foe = mind.foe
    local angle = math.atan(beast.x - foe.x, beast.z - foe.z) + TURN
    local place = { x = foe.x + math.sin(angle) * mind.circle, y = foe.y, z = foe.z + math.cos(angle) * mind.circle }
    ai.walkTo(beast, paths.findStraightEnd(beast, place), mind.speed)
end

local function fight(beast, mind)
    local foe, skill = mind.foe, mind.skill
    if entities.all[foe.id] ~= foe or entities.isDefeated(foe) or foe.hideState or entities.getDistance(beast, mind) > mind.follows then
        mind.foe, mind.goal, mind.pace = nil, mind, mind.speed
        rest(mind)
    elseif now() < mind.rested or ai.isAttacking(beast) then
        circle(beast, mind)
    elseif entities.getDistance(beast, foe) > skill.near or
        entities.getDistance(beast, foe) < spacing.WIDTH and now() < mind.rested + spacing.PATIENCE then
        ai.walkTo(beast, spacing.findPointBefore(beast, foe, skill.close), mind.speed)
    else
        mind.rested = ai.attack(beast, skill, foe)
    end
end

-- Each frame.
function beasts.step()
    for id, mind in pairs(minds) do
        local beast = entities.all[id]
        if beast and not beast.isDead then
            if mind.foe then fight(beast, mind) else graze(beast, mind) end
        end
    end
end

-- For a pet its master has to answer.
function beasts.struck(id, hitter)
    local mind, foe = minds[id], entities.all[hitter]
    if foe and foe.kind == entities.PET then foe = entities.getHero() end
    if not mind or not foe or mind.foe then return end
    local beast = entities.all[id]
    if not mind.skill then
        setUpset(beast, mind, true)
        rest(mind)
        return
    end
    mind.foe, mind.follows, mind.rested = foe, math.max(LEASH, entities.getDistance(beast, mind) + ANSWERS), now() + HESITATES
    setUpset(beast, mind, true)
end

function beasts.enter(beast)
    -- One without skills never strikes.
    local row = tables.row("monster", beast.row)
    local skill = row.skillIds and #row.skillIds > 0 and skills.get(row.skillIds[0]) or nil
    local mind = {
        x = beast.x, y = beast.y, z = beast.z, speed = beast.speed, skill = skill, grazes = row.grazes, circle = row.circles,
        isUpset = false,
    }
    mind.goal, mind.pace = mind, mind.speed
    minds[beast.id] = mind
    rest(mind)
    if known[beast.home] then
        local start = homecoming(mind)
        wrapper.RolePosition(beast.id, start.x, start.y, start.z)
        mind.rested = 0
    end
    known[beast.home] = beast.home ~= 0
end

function beasts.leave(id) minds[id] = nil end

events.listen(events.ENTITY_REMOVED, beasts.leave)
events.listen(events.SCENE_CHANGE, function() known = {} end)

return beasts
