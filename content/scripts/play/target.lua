-- Whom the player has in view: the being that he clicked last, struck, or chose by key.
local beings = require("beings")
local events = require("events")

-- Who is farther away, in metres, is forgotten, and not found.
local FARTHEST = 25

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

-- The foe that is next farther away than this one; after the farthest, the nearest.
function target.next()
    local own, from = beings.hero(), target.get()
    local reached = from and beings.distance(own, from) or -1
    local nearest, following
    for _, being in pairs(beings.all) do
        if target.isFoe(being) and not being.isDead and isNear(being) and being ~= from then
            local distance = beings.distance(own, being)
            if not nearest or distance < beings.distance(own, nearest) then nearest = being end
            if distance > reached and (not following or distance < beings.distance(own, following)) then following = being end
        end
    end
    chosen = following or nearest or from
end

-- The chosen foe, or the nearest one, which then is the chosen one.
function target.foe()
    if not target.get() or not target.isFoe(chosen) then
        chosen = nil
        target.next()
    end
    return chosen
end

events.listen(events.SCENE_CHANGE, function() chosen = nil end)

return target
