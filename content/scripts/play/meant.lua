-- Whom the player means by E, and by the first skill right after a fight: of all who are near enough the one who counts as nearest.
local beings = require("beings")
local riding = require("play.riding")
local sight = require("sight")
local target = require("play.target")
local things = require("play.things")
local ways = require("ways")

-- For each kind: within how many metres E means it, and right after a fight, when its keys are often pressed once too often, E and the
-- first skill; and by how much its distance counts.
local function rule(usual, after, strike, weight) return { usual = usual, after = after, strike = strike, weight = weight } end

local KINDS = {
    -- It doesn't lie there for long.
    [beings.DROP] = rule(8, 8, 4, 0.5),
    [beings.NPC] = rule(8, 4, 0, 0.5),
    [beings.PLANT] = rule(8, 4, 0, 1),
    [beings.DOODAD] = rule(8, 4, 0, 1),
}
local SEAT = rule(8, 4, 0, 1)
-- What he has no need of comes after all else, and only a gate that he sees from afar comes later still.
local GATE, NEEDLESS, FAR_GATE = rule(5, 5, 0, 1), rule(8, 4, 0, 100), rule(16, 0, 0, 10000)
-- Metres from which he acts.
local NEAR = 2

local meant = {}

local function ruleOf(being) return riding.hasSeat(being) and SEAT or KINDS[being.kind] end

-- Whether one can do anything with somebody, other than fight.
function meant.isAnything(being) return ruleOf(being) ~= nil and things.isFree(being) end

local function find(press, gates)
    local own, found, least = beings.hero(), nil, math.huge
    local function weigh(being, rule)
        local distance = beings.distance(own, being)
        if distance < rule[press] and distance * rule.weight < least and ways.isShort(own, being, NEAR) then
            found, least = being, distance * rule.weight
        end
    end
    for _, being in pairs(beings.all) do
        if meant.isAnything(being) then weigh(being, things.isNeedless(being) and NEEDLESS or ruleOf(being)) end
    end
    for _, gate in ipairs(gates) do
        weigh(gate, GATE)
        if sight.has(gate, gate.high) then weigh(gate, FAR_GATE) end
    end
    return found
end

-- By E: somebody, or one of the place's gates; nil for nobody.
function meant.byMeeting(gates) return find(target.hasWon() and "after" or "usual", gates) end

-- By the first skill right after a fight: what the foe has left.
function meant.byStriking() return find("strike", {}) end

return meant
