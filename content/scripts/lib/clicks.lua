-- What a click meant that the client only heard from the ground, behind something that isn't solid.
local clicks = {}

-- Whether it went by within so many metres of a place, on its way from the camera to (x, y, z).
function clicks.met(x, y, z, placeX, placeY, placeZ, wide)
    local eye = Engine.Camera.Main.Transform.Position
    local way, there = Engine.Vector3(x, y, z) - eye, Engine.Vector3(placeX, placeY, placeZ) - eye
    local part = Engine.Vector3.Dot(there, way) / Engine.Vector3.Dot(way, way)
    return part > 0 and (there - way * math.min(part, 1)):Length() < wide
end

return clicks
