-- Where a beast comes from that takes a fallen one's place: it walks in from some way off, behind the player's back, and
-- doesn't stand beside him all of a sudden.
local entities = require("entities")
local tables = require("tables")
local paths = require("paths")

-- Metres from its home, and in how many directions it looks for a way.
local AWAY, WAYS = tables.parameter("beastReturns"), 12

-- How well a place is hidden: what the player looks at has to be twice as far away.
local function hide(place)
    local hero, ahead = entities.getHero(), Engine.Camera.Main.Transform.Forward
    if not hero then return 0 end
    local isAhead = (place.x - hero.x) * ahead.X + (place.z - hero.z) * ahead.Z > 0
    return entities.getDistance(hero, place) * (isAhead and 0.5 or 1)
end

return function(home)
    local best, most = nil, -1
    for way = 1, WAYS do
        local angle = way * 2 * math.pi / WAYS
        -- As far that way as there is ground.
        local start = paths.findEnd(home, { x = home.x + math.sin(angle) * AWAY, y = home.y, z = home.z + math.cos(angle) * AWAY })
        local hidden = hide(start)
        if hidden > most then best, most = start, hidden end
    end
    return best
end
