-- What the player has in the picture.
local visibility = {}

-- Who is in it shows at least his chest, by so many metres above his feet. The head of who stands, and the middle of who flies: one of
-- them may be all that is seen of somebody near.
local CHEST, HEAD = 0.5, 1.6

-- Somebody's chest, or what lies so many metres above his feet.
local function part(entity, high) return Engine.Vector3(entity.x, entity.y + (high or CHEST), entity.z) end

-- Where it is seen, in parts of the picture's width and height from its lower left corner; nil behind the camera.
function visibility.getScreenPosition(entity, high)
    local seen = Engine.Camera.Main:WorldToViewport(part(entity, high))
    if seen.Z > 0 then return seen.X, seen.Y end
end

-- In which direction from the picture's middle it would come into it, as an angle: from below, if it is behind the camera.
function visibility.getScreenAngle(entity, high)
    local seen = Engine.Camera.Main.Transform:InverseTransformPoint(part(entity, high))
    return math.atan(seen.Y + math.min(seen.Z, 0), seen.X)
end

function visibility.isOnScreen(entity, high)
    local x, y = visibility.getScreenPosition(entity, high)
    return x ~= nil and x > 0 and x < 1 and y > 0 and y < 1
end

-- Whether anything of somebody is in it.
function visibility.isPartlyOnScreen(entity) return visibility.isOnScreen(entity) or visibility.isOnScreen(entity, HEAD) end

-- Whether who stands in a place hides somebody who stands behind it: so many metres beside the player's view of him.
function visibility.isInFrontOf(place, entity, wide)
    local eye = Engine.Camera.Main.Transform.Position
    local x, z, toX, toZ = eye.X - entity.x, eye.Z - entity.z, place.x - entity.x, place.z - entity.z
    return toX * x + toZ * z > 0 and math.abs(toX * z - toZ * x) < wide * math.sqrt(x ^ 2 + z ^ 2)
end

-- Whether who stands in a place fills the picture: before the camera, and fewer than so many metres away.
function visibility.fillsView(place, near)
    local eye = Engine.Camera.Main.Transform
    local x, z, ahead = place.x - eye.Position.X, place.z - eye.Position.Z, eye.Forward
    return x ^ 2 + z ^ 2 < near ^ 2 and x * ahead.X + z * ahead.Z > 0
end

return visibility
