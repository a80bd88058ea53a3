-- Moves the kestrel in the scene in which the player selects a hero. It hovers in the wind, then it flies to a wall and rests there.
local events = require("events")
local routines = require("routines")

local BIRD = "kestrel"
-- The top of a pier, lowered by the height at which the model flies.
local WALL_POSITION = Engine.Vector3(-6.36, -0.16, -20.67)
-- In seconds.
local HOVER_TIME, REST_TIME, FLIGHT_TIME, MOTION_FADE = 5, 8, 2.4, 0.35
-- In the middle of its flight, the bird is this many metres above the straight line.
local ARC_HEIGHT = 0.9

local kestrel = {}
local routine

local function fly(bird, animation, target)
    local start, startTime, progress = bird.Position, Engine.Time.RealNow, 0
    animation:CrossFade("run", MOTION_FADE)
    bird:LookAt(Engine.Vector3(target.X, start.Y, target.Z))
    while progress < 1 do
        progress = math.min(1, (Engine.Time.RealNow - startTime) / FLIGHT_TIME)
        -- The flight begins and ends slowly.
        local fraction = progress * progress * (3 - 2 * progress)
        local arc = ARC_HEIGHT * math.sin(math.pi * fraction)
        bird.Position = Engine.Vector3(start.X + (target.X - start.X) * fraction,
            start.Y + (target.Y - start.Y) * fraction + arc, start.Z + (target.Z - start.Z) * fraction)
        routines.wait()
    end
end

local function flyBackAndForth()
    local object = Engine.SceneObject.Find(BIRD)
    if not object then return end
    local animation, bird = object:GetComponent(Engine.AnimationPlayer), object.Transform
    local hoverPosition, rotation = bird.Position, bird.LocalRotation
    while true do
        routines.wait(HOVER_TIME)
        fly(bird, animation, WALL_POSITION)
        bird.LocalRotation = rotation
        animation:CrossFade("perch", MOTION_FADE)
        routines.wait(REST_TIME)
        fly(bird, animation, hoverPosition)
        bird.LocalRotation = rotation
        animation:CrossFade("stand", MOTION_FADE)
    end
end

-- Starts the movement. Further calls in the same scene do nothing.
function kestrel.start() routine = routine or routines.start(flyBackAndForth) end

events.listen(events.SCENE_CHANGE, function()
    if routine then routines.stop(routine) end
    routine = nil
end)

return kestrel
