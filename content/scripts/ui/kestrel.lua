-- The kestrel over the path where heroes show themselves: it hangs on the wind, then rests on the wall for a while.
local events = require("events")
local routines = require("routines")

local BIRD = "kestrel"
-- The top of a pier, less the height at which it flies.
local WALL = Engine.Vector3(-6.36, -0.16, -20.67)
-- Seconds in the air and on the wall, on the way between them, and from one move to the next.
local HOVERS, RESTS, WAY, FADE = 5, 8, 2.4, 0.35
-- Metres by which it swings over the straight way.
local SWING = 0.9

local kestrel = {}
local life

local function fly(bird, moves, to)
    local from, start, part = bird.Position, Engine.Time.RealNow, 0
    moves:CrossFade("run", FADE)
    bird:LookAt(Engine.Vector3(to.X, from.Y, to.Z))
    while part < 1 do
        part = math.min(1, (Engine.Time.RealNow - start) / WAY)
        local done = part * part * (3 - 2 * part)
        bird.Position = Engine.Vector3(from.X + (to.X - from.X) * done, from.Y + (to.Y - from.Y) * done + SWING * math.sin(math.pi * done),
            from.Z + (to.Z - from.Z) * done)
        routines.wait()
    end
end

local function live()
    local bird = Engine.SceneObject.Find(BIRD)
    if not bird then return end
    local moves, place = bird:GetComponent(Engine.AnimationPlayer), bird.Transform
    local air, turn = place.Position, place.LocalRotation
    while true do
        routines.wait(HOVERS)
        fly(place, moves, WALL)
        place.LocalRotation = turn
        moves:CrossFade("perch", FADE)
        routines.wait(RESTS)
        fly(place, moves, air)
        place.LocalRotation = turn
        moves:CrossFade("stand", FADE)
    end
end

-- Once in a scene.
function kestrel.wake() life = life or routines.start(live) end

events.listen(events.SCENE_CHANGE, function()
    if life then routines.stop(life) end
    life = nil
end)

return kestrel
