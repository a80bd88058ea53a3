-- Arrows before the hero's feet lead him to a place, by the way that he can walk, or by a kite.
local entities = require("entities")
local camera = require("play.camera")
local ground = require("ground")
local kites = require("play.kites")
local routines = require("routines")
local paths = require("paths")
local window = require("window")

-- The effects: before his feet, and beside them at his left and right, where he would hide them from the player.
local ARROWS, LEFT, RIGHT, AT_FEET = 49, 53, 54, 0
-- He does so within this cosine of the way that the player looks.
local HIDDEN = 0.6
-- Seconds from one to the next, and metres to their middle, where they lie on the ground.
local PAUSE, AHEAD = 1.5, 1.7

local arrows = {}

-- Which ones the player sees that lead from the hero to a place.
local function choose(own, place)
    local east, north = camera.getDirection(0, 1)
    local x, z = place.x - own.x, place.z - own.z
    local far = math.max(math.sqrt(x ^ 2 + z ^ 2), 0.01)
    if (x * east + z * north) / far < HIDDEN then return ARROWS end
    return x * north - z * east > 0 and RIGHT or LEFT
end

local function show(own, goal)
    local place = paths.findPointAlong(own, kites.findWaypoint(own, goal), AHEAD)
    local height = ground.getHeight(place.x, own.y, place.z) or own.y
    Kestrun.KxLuaWrapper.AddEffectFacePoint(own.id, choose(own, place), AT_FEET, place.x, height, place.z, true)
end

-- Within a routine, as long as "isNeeded" says so: "find" gives the place for the hero; nil where he needs none. Who talks, or sees a
-- story, goes nowhere meanwhile.
function arrows.showPath(isNeeded, find)
    while isNeeded() do
        local own = entities.getHero()
        local goal = own and window.isBaseOnTop() and not entities.isDefeated(own) and find(own)
        if goal then show(own, goal) end
        routines.wait(PAUSE)
    end
end

return arrows
