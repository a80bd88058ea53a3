-- Finds the height of the ground, also where nobody can walk.
local MAX_DISTANCE = 300
-- The search starts this many metres above the given height, because that can be below the ground.
local START_HEIGHT = 40
local DOWN = Engine.Vector3(0, -1, 0)

local ground = {}
local layers = 1 << Engine.Layers.IndexOf("GroundNormal")

-- Returns the height of the ground at a position, or nil if there is no ground.
function ground.getHeight(x, y, z)
    local start = y + START_HEIGHT
    local distance = Engine.Physics.Reach(Engine.Ray(Engine.Vector3(x, start, z), DOWN), MAX_DISTANCE, layers)
    return distance < math.huge and start - distance or nil
end

return ground
