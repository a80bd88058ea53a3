-- Arrows on the ground in front of the hero. They show the way to a position: the path that the hero can walk, or the
-- way to a kite that lifts the hero up there.
local entities = require("entities")
local camera = require("play.camera")
local ground = require("ground")
local kites = require("play.kites")
local routines = require("routines")
local paths = require("paths")
local window = require("window")

-- Rows of the table "effect": arrows in front of the hero's feet, and to the left and right of them.
local FRONT, LEFT, RIGHT = 49, 53, 54
-- The client's number for effects that play where their row in the table says.
local WHERE_TABLE_SAYS = 0
-- The cosine of the angle between the path and the camera's direction. From this value on, the path leads away from the
-- camera, and the hero would hide arrows in front of the feet.
local HIDDEN_COSINE = 0.6
-- Seconds from one effect to the next.
local PAUSE = 1.5
-- Metres from the hero to the middle of the arrows.
local DISTANCE = 1.7

local arrows = {}

-- Returns the effect that the player can see, for a path that leads from the hero to a position.
local function chooseEffect(hero, position)
    local forwardX, forwardZ = camera.getDirection(0, 1)
    local x, z = position.x - hero.x, position.z - hero.z
    local distance = math.max(math.sqrt(x ^ 2 + z ^ 2), 0.01)
    if (x * forwardX + z * forwardZ) / distance < HIDDEN_COSINE then return FRONT end
    return x * forwardZ - z * forwardX > 0 and RIGHT or LEFT
end

local function show(hero, goal)
    local position = paths.findPointAlong(hero, kites.findWaypoint(hero, goal), DISTANCE)
    local height = ground.getHeight(position.x, hero.y, position.z) or hero.y
    local effect = chooseEffect(hero, position)
    local waitsForFile = true
    Kestrun.KxLuaWrapper.AddEffectFacePoint(
        hero.id, effect, WHERE_TABLE_SAYS, position.x, height, position.z, waitsForFile)
end

-- A routine that shows arrows while "isNeeded" returns true. "findGoal" takes the hero and returns the position to
-- which the arrows lead, or nil if there should be none. There are none during talks and stories either.
function arrows.showPath(isNeeded, findGoal)
    while isNeeded() do
        local hero = entities.getHero()
        local canWalk = hero and window.isBaseOnTop() and not entities.isDefeated(hero)
        local goal = canWalk and findGoal(hero)
        if goal then show(hero, goal) end
        routines.wait(PAUSE)
    end
end

return arrows
