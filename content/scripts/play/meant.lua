-- Whom the player means by E, and by a skill right after a fight: of all who are near enough the one who counts as nearest.
local beings = require("beings")
local helping = require("play.helping")
local kites = require("play.kites")
local place = require("place")
local quest = require("play.quest")
local riding = require("play.riding")
local tables = require("tables")
local target = require("play.target")
local things = require("play.things")
local ways = require("ways")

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
local KINDS = { [beings.DROP] = RULES.loot, [beings.NPC] = RULES.person, [beings.PLANT] = RULES.plant }
-- What stands in a place without another use than to be touched, by the numbers of "doodad".
local PLAIN = 0
-- Metres from which he acts.
local NEAR = 2
-- Metres above somebody's feet at which he is seen, if not at his chest; and where that isn't in the picture. Of a banner stone the first
-- is the tip, as the place itself has the stone, which would hide its middle; and how far that stands behind where one touches it.
local HIGH, CHEST, LOW, STONE = { [beings.DROP] = 0.3, [beings.PLANT] = 0.6, [beings.DOODAD] = 2.7 }, 1.3, 0.3, 1.05

-- Metres within which a free seat comes before somebody with whom he has spoken already.
local BESIDE = 5

local meant = {}
-- With whom he has spoken, by their ids.
local heard = {}

-- He has begun to speak with somebody.
function meant.hear(being) heard[being.id] = true end

-- Odo waits to hear of it in the valley.
local function isNews() return place.id == place.VALLEY and quest.isNews() end

local function ruleOf(being)
    if helping.isNeeded(being) then return RULES.fallen end
    -- A rider has a horse of his own.
    if riding.hasSeat(being) then return not riding.isOn(beings.hero()) and RULES.seat or nil end
    if being.kind == beings.NPC and isNews() then return RULES.news end
    if being.kind ~= beings.DOODAD then return KINDS[being.kind] end
    return kites.isKite(being) and RULES.kite or tables.row("doodad", being.row).doodadType == PLAIN and RULES.stone or nil
end

-- Whether one can do anything with somebody, other than fight.
function meant.isAnything(being) return ruleOf(being) ~= nil and things.isFree(being) end

-- How many metres to the east and north of its place something is seen.
function meant.beside(being)
    if ruleOf(being) ~= RULES.stone then return 0, 0 end
    local way = Engine.Vector3.Transform(Engine.Vector3(0, 0, STONE), wrapper.GetRoleRotation(being.id))
    return way.X, way.Z
end

-- What E does at a gate follows from where it leads.
local function deedAt(gate)
    return place.isLonely(gate.way.sceneId) and "enter" or place.isAlone and "leave" or "pass"
end

local function isSeen(being)
    if helping.isNeeded(being) then return true end
    if not being.kind then return wrapper.IsInSight(being.x, being.y + being.high, being.z) end
    local east, north = meant.beside(being)
    local high = (HIGH[being.kind] or CHEST) + beings.lift(being)
    return wrapper.IsInSight(being.x + east, being.y + high, being.z + north) or
        wrapper.IsInSight(being.x + east / 2, being.y + LOW, being.z + north / 2)
end

local function find(press, gates)
    local own, found, least, deed = beings.hero(), nil, math.huge, nil
    local function weigh(being, by, what)
        local distance = beings.distance(own, being)
        local counts = distance * by.weight + by.more
        if distance >= (by[press] or 0) or counts >= least or press ~= "strike" and not isSeen(being) then return end
        if ways.isShort(own, being, NEAR) then found, least, deed = being, counts, what or by.deed end
    end
    for _, being in pairs(beings.all) do
        if meant.isAnything(being) then
            local by = things.isNeedless(being) and RULES.needless or ruleOf(being)
            weigh(being, by)
            if by.far then weigh(being, by.far) end
        end
    end
    local gateway = place.isAlone and RULES.exit or RULES.gate
    for _, gate in ipairs(gates) do
        local what = deedAt(gate)
        weigh(gate, gateway, what)
        weigh(gate, gateway.far, what)
    end
    if found and heard[found.id] and not isNews() then
        least = math.huge
        for _, being in pairs(beings.all) do
            if ruleOf(being) == RULES.seat and beings.distance(own, being) < BESIDE then weigh(being, RULES.seat) end
        end
    end
    return found, deed
end

-- By E: somebody, or one of the place's gates, and what he does there, by its name in "texts.deeds". Nil for nobody, and no deed
-- for what he has no need of.
function meant.byMeeting(gates)
    return find(target.isFighting() and "fight" or target.hasWon() and "after" or "usual", gates)
end

-- By a skill right after a fight: what the foe has left.
function meant.byStriking() return (find("strike", {})) end

return meant
