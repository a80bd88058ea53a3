-- Finds out what is under the pointer.
local entities = require("entities")
local ground = require("ground")
local pointer = require("pointer")

local wrapper = Kestrun.KxLuaWrapper
local GROUND_LAYER = 1 << Engine.Layers.IndexOf("GroundNormal")
-- The distance in metres of the position that is returned for the sky. It is farther away than everything that can be clicked.
local SKY_DISTANCE = 400
-- Something solid, such as a rock, counts if it is more than this many metres in front of the ground or the sky behind it. The client uses
-- the same distance when it decides whether a click is on the ground, see TOLERANCE in "TouchMgr.cs".
local MIN_SOLID_DISTANCE = 0.5
-- In metres, for the search of the ground in front of something solid: how far it leads, how long its steps are, and how near to a step
-- the hero must be able to stand.
local MAX_FRONT_DISTANCE, FRONT_STEP, STANDING_DISTANCE = 6, 0.25, 0.3

local clicks = {}

-- Returns a table that describes what is under the pointer:
--   entities  the entities whose bodies are there, the nearest one first
--   named     the entity whose name is there, or nil
--   x, y, z   the position behind all of these: on the ground, on something solid such as a rock or a tree, or in the sky
--   isSky     whether that position is in the sky
--   isSolid   whether it is on something solid
function clicks.findTarget()
    local pixel, camera = pointer.getPosition(), Engine.Camera.Main
    local start = camera.Transform.Position
    local ahead = camera:ViewportToWorld(Engine.Vector3(pixel.X / Engine.Screen.Width, pixel.Y / Engine.Screen.Height, 1))
    local direction = Engine.Vector3.Normalize(ahead - start)
    local isGround, hit = Engine.Physics.Raycast(Engine.Ray(start, direction), math.huge, GROUND_LAYER)
    local position = isGround and hit.Point or start + direction * SKY_DISTANCE
    -- If something solid hides that position, this is the point on its surface. Otherwise it is the same position.
    local visible = wrapper.FindVisiblePoint(position.X, position.Y, position.Z)
    local isSolid = Engine.Vector3.Distance(visible, position) > MIN_SOLID_DISTANCE
    if isSolid then position = visible end

    local ids, found = wrapper.GetEntitiesAt(pixel.X, pixel.Y), {}
    for index = 0, #ids - 1 do found[#found + 1] = entities.all[ids[index]] end
    return {
        entities = found,
        named = entities.all[wrapper.FindEntityByLabel(pixel.X, pixel.Y)],
        x = position.X, y = position.Y, z = position.Z,
        isSky = not isGround and not isSolid,
        isSolid = isSolid,
    }
end

-- Returns the position to which the hero walks after a click: the clicked position itself, or the ground in front of something solid. The
-- argument is what "clicks.findTarget" has returned.
function clicks.findWalkTarget(clicked)
    if not clicked.isSolid then return clicked end
    local camera = Engine.Camera.Main.Transform.Position
    local x, z = camera.X - clicked.x, camera.Z - clicked.z
    local length = math.max(math.sqrt(x ^ 2 + z ^ 2), FRONT_STEP)
    for distance = 0, math.min(length, MAX_FRONT_DISTANCE), FRONT_STEP do
        local pointX, pointZ = clicked.x + x / length * distance, clicked.z + z / length * distance
        local point = Engine.Vector3(pointX, ground.getHeight(pointX, clicked.y, pointZ) or clicked.y, pointZ)
        local canStand, hit = Engine.NavMesh.Sample(point, STANDING_DISTANCE, Engine.NavMesh.ALL_AREAS)
        if canStand then return { x = hit.Position.X, y = hit.Position.Y, z = hit.Position.Z } end
    end
    return clicked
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
