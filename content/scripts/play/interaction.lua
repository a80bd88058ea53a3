-- Finds the entity or gate with which the hero interacts if the player presses E, and the loot that the hero takes if
-- the player uses a skill right after a fight. Of all candidates that are near enough, the one with the lowest score is
-- chosen.
local entities = require("entities")
local helping = require("play.helping")
local kites = require("play.kites")
local place = require("place")
local quest = require("play.quest")
local riding = require("play.riding")
local tables = require("tables")
local target = require("play.target")
local items = require("play.items")
local visibility = require("visibility")
local paths = require("paths")

local wrapper = Kestrun.KxLuaWrapper

-- The situations in which the player presses a key. Each rule has a maximum distance for each of them.
local NORMAL, FIGHT, AFTER_FIGHT, SKILL_AFTER_FIGHT = "normal", "fight", "afterFight", "skillAfterFight"

-- Rules for each kind of candidate:
--     action                the key in "texts.promptActions" for what E does, or nil if that depends on the candidate
--     normal, fight, …      the maximum distance in metres in each situation. Without it, the candidate is ignored.
--                           Right after a fight, players often press a key once too often, so these distances are smaller.
--     weight, penalty       the score is the distance times the weight, plus the penalty
--     far                   another rule for candidates that are farther away, with a higher penalty
local RULES = {
    -- A defeated player is the most urgent one, even during a fight.
    defeated = { action = "help", normal = 8, fight = 8, afterFight = 8, weight = 1, penalty = -100 },
    -- Loot is the hero's reward, and disappears soon.
    loot = { action = "take", normal = 8, afterFight = 8, skillAfterFight = 4, weight = 0.25, penalty = 0 },
    person = {
        action = "talk", normal = 8, afterFight = 4, weight = 0.5, penalty = 0,
        far = { action = "talk", normal = 12, weight = 0.5, penalty = 100 },
    },
    plant = { action = "take", normal = 8, afterFight = 4, weight = 1, penalty = 0 },
    stone = {
        action = "touch", normal = 8, afterFight = 4, weight = 1, penalty = 0,
        far = { action = "touch", normal = 12, weight = 1, penalty = 100 },
    },
    kite = { action = "fly", normal = 8, afterFight = 4, weight = 1, penalty = 0 },
    -- The penalty lets the hero mount behind a friend who waits at the gate, instead of going in alone.
    gate = { normal = 5, afterFight = 5, weight = 1, penalty = 1.5, far = { normal = 16, weight = 1, penalty = 100 } },
    -- Friends often ride beside the hero. Loot and people behind them come first.
    seat = { action = "ride", normal = 8, afterFight = 4, weight = 1, penalty = 1.5 },
    -- An item that the hero doesn't need now is only chosen if there is nothing else.
    useless = { normal = 8, afterFight = 4, weight = 1, penalty = 1000 },
    -- Odo, if the hero can tell him about the victory. He comes before the stone beside him.
    news = { action = "talk", normal = 12, afterFight = 4, weight = 0.5, penalty = -50 },
    -- The gate of a single-player place. It is visible from everywhere, and there is little else.
    exit = { normal = 5, afterFight = 5, weight = 1, penalty = 1.5, far = { normal = 30, weight = 1, penalty = 100 } },
}
local RULES_BY_KIND = { [entities.DROP] = RULES.loot, [entities.NPC] = RULES.person, [entities.PLANT] = RULES.plant }
-- The type of objects in the table "doodad" that the hero can only touch.
local TOUCHABLE = 0
-- Metres from a candidate to which a path must lead.
local REACH = 2
-- A candidate must be visible at this height in metres above its feet, or else at LOW_HEIGHT. For banner stones, it is
-- their tip.
local HEIGHTS, DEFAULT_HEIGHT = { [entities.DROP] = 0.3, [entities.PLANT] = 0.6, [entities.DOODAD] = 2.7 }, 1.3
local LOW_HEIGHT = 0.3
-- Metres from a banner stone's entity, which is where heroes touch it, to the visible stone behind it.
local STONE_OFFSET = 1.05
-- No banner stone is higher than this, in metres.
local MAX_STONE_HEIGHT = 5
-- Metres within which a free seat is chosen instead of a person with whom the hero has already talked.
local SEAT_DISTANCE = 5

-- "hasFadedStone" is true if the last search has left out a banner stone that is transparent at the moment. As that can
-- end while nothing moves, the next search is necessary soon.
local interaction = { hasFadedStone = false }
-- Whether the hero has talked with an entity, by the entity's ID.
local hasTalkedWith = {}

function interaction.rememberTalk(entity) hasTalkedWith[entity.id] = true end

-- Returns whether the hero can tell Odo in the valley about the victory.
local function hasNewsHere() return place.id == place.VALLEY and quest.hasNews() end

-- Returns the rule for an entity, or nil if the hero can't interact with it.
local function findRule(entity)
    if helping.isNeeded(entity) then return RULES.defeated end
    if riding.hasFreeSeat(entity) then
        -- A hero who already rides needs no seat.
        return not riding.isRiding(entities.getHero()) and RULES.seat or nil
    end
    if entity.kind == entities.NPC and hasNewsHere() then return RULES.news end
    if entity.kind ~= entities.DOODAD then return RULES_BY_KIND[entity.kind] end
    if kites.isKite(entity) then return RULES.kite end
    return tables.row("doodad", entity.row).doodadType == TOUCHABLE and RULES.stone or nil
end

-- Returns whether the hero can do anything with an entity, except fighting it.
function interaction.isPossible(entity) return findRule(entity) ~= nil and items.isAvailable(entity) end

-- Returns how many metres to the east and to the north the player sees an entity beside its position. This is 0 for all
-- entities except banner stones: their position is where heroes stand to touch them.
function interaction.getOffset(entity)
    if findRule(entity) ~= RULES.stone then return 0, 0 end
    local offset = Engine.Vector3.Transform(Engine.Vector3(0, 0, STONE_OFFSET), wrapper.GetRoleRotation(entity.id))
    return offset.X, offset.Z
end

-- Returns the key in "texts.promptActions" for what E does at a gate.
local function getGateAction(gate)
    if place.isSinglePlayerPlace(gate.destination.sceneId) then return "enter" end
    return place.isSinglePlayer and "leave" or "pass"
end

local function isGate(candidate) return candidate.kind == nil end

local function isVisible(candidate)
    -- A sign at the edge of the screen points to defeated players who aren't visible.
    if helping.isNeeded(candidate) then return true end
    if isGate(candidate) then return wrapper.IsInSight(candidate.x, candidate.y + candidate.middleHeight, candidate.z) end

    local east, north = interaction.getOffset(candidate)
    local isStone = findRule(candidate) == RULES.stone
    if isStone and visibility.isFaded(candidate.x + east, candidate.y + MAX_STONE_HEIGHT, candidate.z + north) then
        interaction.hasFadedStone = true
        return false
    end
    local height = (HEIGHTS[candidate.kind] or DEFAULT_HEIGHT) + entities.getRideHeight(candidate)
    local isTopInSight = wrapper.IsInSight(candidate.x + east, candidate.y + height, candidate.z + north)
    -- The lower position is in front of a banner stone, because the stone would hide a position inside it.
    return isTopInSight
        or wrapper.IsInSight(candidate.x + east / 2, candidate.y + LOW_HEIGHT, candidate.z + north / 2)
end

-- Returns whether the hero can walk to a candidate. Only for a defeated player it takes a long path, as after a click.
local function isReachable(hero, candidate)
    if not helping.isNeeded(candidate) then return paths.hasShortPath(hero, candidate, REACH) end
    return paths.hasPath(hero, candidate, REACH)
end

-- Returns the metres within which a free seat comes before a candidate. It is 0 unless the hero has talked with the candidate.
local function getSeatDistance(hero, candidate)
    if hasTalkedWith[candidate.id] then return SEAT_DISTANCE end
    if candidate.kind ~= entities.NPC or not riding.hasHorse() then return 0 end
    -- Only Odo lends horses, so the hero has talked with him before the last login. Then the nearer one of both comes first.
    return math.min(SEAT_DISTANCE, entities.getDistance(hero, candidate))
end

-- Returns the best candidate in a situation, and the key in "texts.promptActions" for what the hero does there.
local function findBest(situation, gates)
    local hero = entities.getHero()
    local best, bestScore, bestAction = nil, math.huge, nil

    local function consider(candidate, rule, action)
        local distance = entities.getDistance(hero, candidate)
        local score = distance * rule.weight + rule.penalty
        if distance >= (rule[situation] or 0) or score >= bestScore then return end
        if situation ~= SKILL_AFTER_FIGHT and not isVisible(candidate) then return end
        if isReachable(hero, candidate) then
            best, bestScore, bestAction = candidate, score, action or rule.action
        end
    end

    for _, entity in pairs(entities.all) do
        if interaction.isPossible(entity) then
            local rule = items.isUseless(entity) and RULES.useless or findRule(entity)
            consider(entity, rule)
            if rule.far then consider(entity, rule.far) end
        end
    end

    local gateRule = place.isSinglePlayer and RULES.exit or RULES.gate
    for _, gate in ipairs(gates) do
        local action = getGateAction(gate)
        consider(gate, gateRule, action)
        consider(gate, gateRule.far, action)
    end

    -- A free seat nearby comes before a person with whom the hero has already talked.
    local seatDistance = best and not hasNewsHere() and getSeatDistance(hero, best) or 0
    if seatDistance > 0 then
        bestScore = math.huge
        for _, entity in pairs(entities.all) do
            local isNearSeat = findRule(entity) == RULES.seat and entities.getDistance(hero, entity) < seatDistance
            if isNearSeat then consider(entity, RULES.seat) end
        end
    end
    return best, bestAction
end

-- Returns the entity or gate for E, and the key in "texts.promptActions" for what the hero does there. There is no key for an
-- item that the hero doesn't need. Returns nil if there is nothing. The argument is the list of the place's open gates.
function interaction.findByKey(gates)
    interaction.hasFadedStone = false
    if target.isFighting() then return findBest(FIGHT, gates) end
    return findBest(target.hasWon() and AFTER_FIGHT or NORMAL, gates)
end

-- Returns whether E would have something to do if there had been no fight. Right after one, E ignores what is a few steps
-- away.
function interaction.isAnythingNear(gates) return findBest(NORMAL, gates) ~= nil end

-- Returns the loot that the hero takes if the player uses a skill right after a fight, or nil.
function interaction.findLoot()
    local loot = findBest(SKILL_AFTER_FIGHT, {})
    return loot
end

return interaction
