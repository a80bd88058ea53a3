-- Whom the player has in view: the last being that he clicked or struck, or chose by key.
local beings = require("beings")
local events = require("events")

-- Who is farther away, in metres, is forgotten, or not found.
local FARTHEST = 30

local target = {}
local chosen

local function isNear(being)
    local hero = beings.hero()
    return hero and beings.distance(hero, being) < FARTHEST
end

-- Nil when there is nobody.
function target.get()
    if chosen and (beings.all[chosen.id] ~= chosen or chosen.isDead or not isNear(chosen)) then chosen = nil end
    return chosen
end

function target.choose(being) chosen = being end

local function isFoe(being) return being.kind == beings.MONSTER and not being.isDead and isNear(being) end

-- The foe that is next farther away than this one; after the farthest, the nearest.
function target.next()
    local hero, from = beings.hero(), target.get()
    local reached = from and beings.distance(hero, from) or -1
    local nearest, following
    for _, being in pairs(beings.all) do
        if isFoe(being) and being ~= from then
            local distance = beings.distance(hero, being)
            if not nearest or distance < beings.distance(hero, nearest) then nearest = being end
            if distance > reached and (not following or distance < beings.distance(hero, following)) then following = being end
        end
    end
    chosen = following or nearest or from
    return chosen
end

-- The nearest foe, for whoever strikes without having chosen one.
function target.nearest()
    chosen = nil
    return target.next()
end

events.listen(events.SCENE_CHANGE, function() chosen = nil end)

return target
