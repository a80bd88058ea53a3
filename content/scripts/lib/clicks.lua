-- What lies under the pointer.
local entities = require("entities")
local pointer = require("pointer")

local wrapper = Kestrun.KxLuaWrapper
local GROUND = 1 << Engine.Layers.IndexOf("GroundNormal")
-- Nothing that one could click is so many metres away.
local SKY = 400

local clicks = {}

-- All of it: the "beings" whose bodies lie there, the nearest first; who is "named" there, or nil; and behind them a place (x, y, z) on
-- the ground, or in the sky ("isSky").
function clicks.findTarget()
    local there, eye = pointer.getPosition(), Engine.Camera.Main
    local from = eye.Transform.Position
    local ahead = eye:ViewportToWorld(Engine.Vector3(there.X / Engine.Screen.Width, there.Y / Engine.Screen.Height, 1))
    local way = Engine.Vector3.Normalize(ahead - from)
    local isGround, hit = Engine.Physics.Raycast(Engine.Ray(from, way), math.huge, GROUND)
    local place, bodies = isGround and hit.Point or from + way * SKY, {}
    local ids = wrapper.GetEntitiesAt(there.X, there.Y)
    for at = 0, #ids - 1 do bodies[#bodies + 1] = entities.all[ids[at]] end
    local named = entities.all[wrapper.GetNamedAt(there.X, there.Y)]
    return { entities = bodies, named = named, x = place.X, y = place.Y, z = place.Z, isSky = not isGround }
end

-- Whether a click went by within so many metres of a place, on its way from the camera to (x, y, z).
function clicks.passesNear(x, y, z, placeX, placeY, placeZ, wide)
    local eye = Engine.Camera.Main.Transform.Position
    local way, there = Engine.Vector3(x, y, z) - eye, Engine.Vector3(placeX, placeY, placeZ) - eye
    local part = Engine.Vector3.Dot(there, way) / Engine.Vector3.Dot(way, way)
    return part > 0 and (there - way * math.min(part, 1)):Length() < wide
end

return clicks
