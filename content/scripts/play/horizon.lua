-- Where a click meets nobody and no ground, as at the clouds and the far town, the client tells of nothing. The hero goes as far in
-- that direction as he can, and a mark shows where; where he can't, a sound says so.
local beings = require("beings")
local clicks = require("clicks")
local errand = require("play.errand")
local events = require("events")
local pointer = require("pointer")
local press = require("play.press")
local tables = require("tables")
local ways = require("ways")

-- Metres ahead at most, and from one place that is tried to the next; and how much longer than straight ahead the way there may be.
local FAR, STEP, ROUND = 40, 4, 1.3
-- Nothing that one could click is so many metres away.
local SKY = 400
local MARK = math.tointeger(tables.parameter("clickGroundEffect"))

local horizon = {}
-- Whether the last frame had a click, and whether the client has told what it met.
local isClicked, isMet = false, false

local function meet() isMet = true end
events.listen(events.BEING_TOUCHED, meet)
events.listen(events.GROUND_TOUCHED, meet)

-- The farthest place in a direction that he reaches without a long way round.
local function find(own, x, z)
    for away = FAR, STEP, -STEP do
        local place = { x = own.x + x * away, y = own.y, z = own.z + z * away }
        local last, long = ways.measure(own, place)
        if beings.distance(last, place) < STEP / 2 and long < away * ROUND then return last end
    end
end

local function go(meets)
    local way = clicks.way()
    local sky = Engine.Camera.Main.Transform.Position + way * SKY
    if meets(sky.X, sky.Y, sky.Z) then return end
    local wide = math.sqrt(way.X ^ 2 + way.Z ^ 2)
    local last = find(beings.hero(), way.X / wide, way.Z / wide)
    if not last then
        press.refuse()
        return
    end
    Kestrun.KxLuaWrapper.AddEffectToScene(MARK, last.x, last.y, last.z, 0, false)
    errand.walkTo(last.x, last.y, last.z)
end

-- Whoever was met lets the click through.
function horizon.pass() isMet = false end

-- What was clicked before a window opened or the place changed doesn't count any more.
function horizon.forget() isClicked, isMet = false, false end

-- Each frame in which no window lies over the game. The client may tell before or after it. A function says whether the click went to
-- something before the sky, and sees to that.
function horizon.step(meets)
    local wasClicked = isClicked
    isClicked = pointer.wentDown() and not pointer.isOverWindow()
    if wasClicked and not isMet then go(meets) end
    if not isClicked then isMet = false end
end

return horizon
