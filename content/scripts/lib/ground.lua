-- The ground of the scene, whether one can walk there or not.
local FARTHEST = 300
-- Whoever asks for the height stands at most so many metres below the ground.
local ABOVE = 40

local ground = {}
local layers = 1 << Engine.Layers.IndexOf("GroundNormal")

local function meet(ray, distance)
    local isMet, hit = Engine.Physics.Raycast(ray, distance, layers)
    if isMet then return hit.Point end
end

-- How high it is there; nil beyond its end.
function ground.height(x, y, z)
    local point = meet(Engine.Ray(Engine.Vector3(x, y + ABOVE, z), Engine.Vector3(0, -1, 0)), FARTHEST)
    return point and point.Y
end

-- Which place the player means with one of the screen; nil for the sky.
function ground.at(screen)
    return meet(Engine.Camera.Main:ScreenToRay(screen), FARTHEST)
end

return ground
