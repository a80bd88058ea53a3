-- Whom the player means by E, and by a skill right after a fight: of all who are near enough the one who counts as nearest.
local entities = require("entities")
local helping = require("play.helping")
local kites = require("play.kites")
local place = require("place")
local quest = require("play.quest")
local riding = require("play.riding")
local tables = require("tables")
local target = require("play.target")
local items = require("play.items")
local paths = require("paths")

local wrapper = Kestrun.KxLuaWrapper

-- For each kind: what E does there, by its name in "texts.deeds"; within how many metres E means it, and right after a fight, when its
-- keys are often pressed once too often, E and the skills; by how much its distance counts, and by how many metres more. E means
-- only what is seen.
local function rule(deed, usual, after, strike, weight, more)
    return { deed = deed, usual = usual, after = after, strike = strike, weight = weight, more = more or 0 }
end

local RULES = {
    -- Nothing is more urgent, not even the fight that goes on around her. A sign points at her while she isn't seen.
    fallen = rule("help", 8, 8, 0, 1, -100),
    -- It is his reward, and doesn't lie there for long.
    loot = rule("take", 8, 8, 4, 0.25),
    person = rule("talk", 8, 4, 0, 0.5),
    plant = rule("take", 8, 4, 0, 1),
    stone = rule("touch", 8, 4, 0, 1),
    kite = rule("fly", 8, 4, 0, 1),
    -- Whoever wants to go in may also walk on, but not up behind a friend who waits before it.
    gate = rule(nil, 5, 5, 0, 1, 1.5),
    -- Friends ride beside one another all the time. They wait, and nobody's loot or trader does so behind them.
    seat = rule("ride", 8, 4, 0, 1, 1.5),
    -- Last what he has no need of.
    needless = rule(nil, 8, 4, 0, 1, 1000),
}
-- In the midst of a fight nobody else is meant.
RULES.fallen.fight = 8
-- Before that, and after all else, what he sees farther away.
RULES.person.far = rule("talk", 12, 0, 0, 0.5, 100)
RULES.stone.far = rule("touch", 12, 0, 0, 1, 100)
RULES.gate.far = rule(nil, 16, 0, 0, 1, 100)
-- Who brings Odo the news of his victory wants nothing else of him, nor of the stone beside him.
RULES.news = rule("talk", 12, 4, 0, 0.5, -50)
-- Where everybody is by himself there is little else, and the way out is seen from everywhere.
RULES.exit = rule(nil, 5, 5, 0, 1, 1.5)
RULES.exit.far = rule(nil, 30, 0, 0, 1, 100)
local KINDS = { [entities.DROP] = RULES.loot, [entities.NPC] = RULES.person, [entities.PLANT] = RULES.plant }
-- What stands in a place without another use than to be touched, by the numbers of "doodad".
local PLAIN = 0
-- Metres from which he acts.
local NEAR = 2
-- Metres above somebody's feet at which he is seen, if not at his chest; and where that isn't in the picture. Of a banner stone the first
-- is the tip, as the place itself has the stone, which would hide its middle; and how far that stands behind where one touches it.
local HIGH, CHEST, LOW, STONE = { [entities.DROP] = 0.3, [entities.PLANT] = 0.6, [entities.DOODAD] = 2.7 }, 1.3, 0.3, 1.05

-- Metres within which a free seat comes before somebody with whom he has spoken already.
local BESIDE = 5

local interaction = {}
-- With whom he has spoken, by their ids.
local heard = {}

-- He has begun to speak with somebody.
function interaction.rememberTalk(entity) heard[entity.id] = true end

-- Odo waits to hear of it in the valley.
local function isNews() return place.id == place.VALLEY and quest.hasNews() end

local function ruleOf(entity)
    if helping.isNeeded(entity) then return RULES.fallen end
    -- A rider has a horse of his own.
    if riding.hasFreeSeat(entity) then return not riding.isRiding(entities.getHero()) and RULES.seat or nil end
    if entity.kind == entities.NPC and isNews() then return RULES.news end
    if entity.kind ~= entities.DOODAD then return KINDS[entity.kind] end
    return kites.isKite(entity) and RULES.kite or tables.row("doodad", entity.row).doodadType == PLAIN and RULES.stone or nil
end

-- Whether one can do anything with somebody, other than fight.
function interaction.isPossible(entity) return ruleOf(entity) ~= nil and items.isAvailable(entity) end

-- How many metres to the east and north of its place something is seen.
function interaction.getOffset(entity)
    if ruleOf(entity) ~= RULES.stone then return 0, 0 end
    local way = Engine.Vector3.Transform(Engine.Vector3(0, 0, STONE), wrapper.GetRoleRotation(entity.id))
    return way.X, way.Z
end

-- What E does at a gate follows from where it leads.
local function deedAt(gate)
    return place.isSinglePlayerPlace(gate.way.sceneId) and "enter" or place.isSinglePlayer and "leave" or "pass"
end

local function isSeen(entity)
    if helping.isNeeded(entity) then return true end
    if not entity.kind then return wrapper.IsInSight(entity.x, entity.y + entity.high, entity.z) end
    local east, north = interaction.getOffset(entity)
    local high = (HIGH[entity.kind] or CHEST) + entities.getRideHeight(entity)
    return wrapper.IsInSight(entity.x + east, entity.y + high, entity.z + north) or
        wrapper.IsInSight(entity.x + east / 2, entity.y + LOW, entity.z + north / 2)
end

local function find(press, gates)
    local own, found, least, deed = entities.getHero(), nil, math.huge, nil
    local function weigh(entity, by, what)
        local distance = entities.getDistance(own, entity)
        local counts = distance * by.weight + by.more
        if distance >= (by[press] or 0) or counts >= least or press ~= "strike" and not isSeen(entity) then return end
        if paths.hasShortPath(own, entity, NEAR) then found, least, deed = entity, counts, what or by.deed end
    end
    for _, entity in pairs(entities.all) do
        if interaction.isPossible(entity) then
            local by = items.isUseless(entity) and RULES.needless or ruleOf(entity)
            weigh(entity, by)
            if by.far then weigh(entity, by.far) end
        end
    end
    local gateway = place.isSinglePlayer and RULES.exit or RULES.gate
    for _, gate in ipairs(gates) do
        local what = deedAt(gate)
        weigh(gate, gateway, what)
        weigh(gate, gateway.far, what)
    end
    if found and heard[found.id] and not isNews() then
        least = math.huge
        for _, entity in pairs(entities.all) do
            if ruleOf(entity) == RULES.seat and entities.getDistance(own, entity) < BESIDE then weigh(entity, RULES.seat) end
        end
    end
    return found, deed
end

-- By E: somebody, or one of the place's gates, and what he does there, by its name in "texts.deeds". Nil for nobody, and no deed
-- for what he has no need of.
function interaction.findByKey(gates)
    return find(target.isFighting() and "fight" or target.hasWon() and "after" or "usual", gates)
end

-- By a skill right after a fight: what the foe has left.
function interaction.findLoot() return (find("strike", {})) end

return interaction
