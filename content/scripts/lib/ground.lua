-- The ground of the scene, whether one can walk there or not.
local FARTHEST = 300
-- Whoever asks for the height stands at most so many metres below the ground.
local ABOVE = 40
local DOWN = Engine.Vector3(0, -1, 0)

local ground = {}
local layers = 1 << Engine.Layers.IndexOf("GroundNormal")

-- How high it is there; nil beyond its end.
function ground.getHeight(x, y, z)
    local way = Engine.Physics.Reach(Engine.Ray(Engine.Vector3(x, y + ABOVE, z), DOWN), FARTHEST, layers)
    return way < math.huge and y + ABOVE - way or nil
end

return ground
