-- What the player has in the picture.
local sight = {}

-- Where a place is seen that lies so many metres above somebody's feet, in parts of the picture's width and height from its lower
-- left corner; nil behind the camera.
function sight.find(being, high)
    local seen = Engine.Camera.Main:WorldToViewport(Engine.Vector3(being.x, being.y + high, being.z))
    if seen.Z > 0 then return seen.X, seen.Y end
end

function sight.has(being, high)
    local x, y = sight.find(being, high)
    return x ~= nil and x > 0 and x < 1 and y > 0 and y < 1
end

return sight
