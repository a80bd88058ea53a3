-- Finds out what is under the pointer.
local entities = require("entities")
local pointer = require("pointer")

local wrapper = Kestrun.KxLuaWrapper
local GROUND_LAYER = 1 << Engine.Layers.IndexOf("GroundNormal")
-- The distance in metres of the position that is returned for the sky. It is farther away than everything that can be clicked.
local SKY_DISTANCE = 400

local clicks = {}

-- Returns a table that describes what is under the pointer:
--   entities  the entities whose bodies are there, the nearest one first
--   named     the entity whose name is there, or nil
--   x, y, z   the position on the ground behind all of these, or in the sky
--   isSky     whether that position is in the sky
function clicks.findTarget()
    local pixel, camera = pointer.getPosition(), Engine.Camera.Main
    local start = camera.Transform.Position
    local ahead = camera:ViewportToWorld(Engine.Vector3(pixel.X / Engine.Screen.Width, pixel.Y / Engine.Screen.Height, 1))
    local direction = Engine.Vector3.Normalize(ahead - start)
    local isGround, hit = Engine.Physics.Raycast(Engine.Ray(start, direction), math.huge, GROUND_LAYER)
    local position = isGround and hit.Point or start + direction * SKY_DISTANCE

    local ids, found = wrapper.GetEntitiesAt(pixel.X, pixel.Y), {}
    for index = 0, #ids - 1 do found[#found + 1] = entities.all[ids[index]] end
    local named = entities.all[wrapper.FindEntityByLabel(pixel.X, pixel.Y)]
    return { entities = found, named = named, x = position.X, y = position.Y, z = position.Z, isSky = not isGround }
end

-- Returns whether the line from the camera to the clicked position (x, y, z) passes another position within a distance in metres.
function clicks.passesNear(x, y, z, otherX, otherY, otherZ, distance)
    local camera = Engine.Camera.Main.Transform.Position
    local toClicked, toOther = Engine.Vector3(x, y, z) - camera, Engine.Vector3(otherX, otherY, otherZ) - camera
    -- The point on the line that is nearest to the other position, as a fraction of the line.
    local fraction = Engine.Vector3.Dot(toOther, toClicked) / Engine.Vector3.Dot(toClicked, toClicked)
    return fraction > 0 and (toOther - toClicked * math.min(fraction, 1)):Length() < distance
end

return clicks
