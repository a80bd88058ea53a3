-- Whom the player has in view: the being that he clicked last, struck, or chose by key.
local beings = require("beings")
local events = require("events")
local hero = require("play.hero")
local ways = require("ways")

-- Who is farther away, in metres, is forgotten, and not found.
local FARTHEST = 25
-- From so near he strikes whoever stands there.
local NEAR = 3
-- Who stands higher or lower by more than this part of the distance is up or down a cliff, and the way there is long.
local STEEP = 0.4

local target = {}
local chosen

local function isNear(being) return beings.distance(beings.hero(), being) < FARTHEST end

function target.isFoe(being) return being.kind == beings.MONSTER end

-- Nil when there is nobody.
function target.get()
    if chosen and (beings.all[chosen.id] ~= chosen or chosen.isDead or not beings.hero() or not isNear(chosen)) then
        chosen = nil
    end
    return chosen
end

function target.choose(being) chosen = being end

-- Whether the hero's first skill reaches somebody, or a way leads there, and not a long one round a cliff.
function target.canMeet(being)
    local own, skill = beings.hero(), hero.skill(1)
    if skill and ways.areNear(own, being, skill.reach) then return true end
    return math.abs(being.y - own.y) < STEEP * beings.distance(own, being) + 1 and ways.areNear(ways.find(own, being), being, NEAR)
end

-- The foes whom the hero can get at, the nearest first.
local function findFoes()
    local own, found = beings.hero(), {}
    for _, being in pairs(beings.all) do
        if target.isFoe(being) and not being.isDead and isNear(being) and target.canMeet(being) then found[#found + 1] = being end
    end
    table.sort(found, function(a, b) return beings.distance(own, a) < beings.distance(own, b) end)
    return found
end

-- The foe that is next farther away than this one; after the farthest, the nearest.
function target.next()
    local from, foes = target.get(), findFoes()
    local following = 1
    for at, being in ipairs(foes) do
        if being == from then following = at % #foes + 1 end
    end
    chosen = foes[following] or from
end

-- The chosen foe, unless another one stands within so many metres and he doesn't; that one then is the chosen one.
function target.foe(distance)
    local own, foe = beings.hero(), target.get()
    if foe and target.isFoe(foe) and beings.distance(own, foe) < distance and target.canMeet(foe) then return foe end
    local nearest = findFoes()[1]
    if nearest and (not foe or not target.isFoe(foe) or beings.distance(own, nearest) < distance) then chosen = nearest end
    return chosen and target.isFoe(chosen) and chosen or nil
end

-- Whom he fights is seen, whoever has begun.
events.listen(events.DAMAGE, function(hitter, id)
    local foe = beings.all[hitter == beings.heroId and id or id == beings.heroId and hitter or nil]
    local last = target.get()
    if foe and target.isFoe(foe) and not foe.isDead and not (last and target.isFoe(last)) then chosen = foe end
end)

events.listen(events.SCENE_CHANGE, function() chosen = nil end)

return target
