-- Tells whether the camera would be inside a tree, a rock or another solid object. Objects that only stand between the
-- camera and the hero don't matter here: the client fades them.
local DOWN = Engine.Vector3(0, -1, 0)
-- Metres above the camera at which the search begins. No object is higher.
local SEARCH_HEIGHT = 14
-- There are never more than this many objects above each other.
local MAX_OBJECTS = 4
-- The shape of a tree with the scale 1, in metres. Its crown is a cone.
local TREE_HEIGHT = 9.6
local TRUNK_RADIUS = 0.5
-- For each kind of tree, the height of the trunk below the crown, and the largest radius of the crown.
local TREES = { larch = { trunkHeight = 2.2, radius = 2.6 }, wood = { trunkHeight = 0.8, radius = 2.5 } }
-- The client also fades these objects if the camera is inside them.
local FADING = { banner = true, menhir = true, ring = true }
-- Metres below a hit at which the next ray begins, because a ray doesn't hit an object in which it begins.
local GAP = 0.01

local obstacles = {}
local layers = 1 << Engine.Layers.IndexOf("Default") | 1 << Engine.Layers.IndexOf("ModelNormal")

local function isInTree(tree, shape, x, y, z)
    local foot, scale = tree.Position, tree.LocalScale.X
    local height = (y - foot.Y) / scale
    local radius = TRUNK_RADIUS
    if height >= shape.trunkHeight then
        radius = math.max(0, shape.radius * (TREE_HEIGHT - height) / (TREE_HEIGHT - shape.trunkHeight))
    end
    return (x - foot.X) ^ 2 + (z - foot.Z) ^ 2 < (radius * scale) ^ 2
end

-- Returns whether a position is inside an obstacle. Looks down from high above it, and checks each object on the way.
function obstacles.contains(x, y, z)
    local top = y + SEARCH_HEIGHT
    for _ = 1, MAX_OBJECTS do
        local ray = Engine.Ray(Engine.Vector3(x, top, z), DOWN)
        -- Usually there is nothing. "Reach" finds that out without allocating memory.
        if Engine.Physics.Reach(ray, top - y, layers) == math.huge then return false end
        local _, hit = Engine.Physics.Raycast(ray, top - y, layers)
        local object = hit.Transform
        -- The name begins with the kind of the object, such as "larch.012".
        local kind = object.SceneObject.Name:match("^%a+")
        local tree = TREES[kind]
        if not FADING[kind] and (not tree or isInTree(object, tree, x, y, z)) then return true end
        top = hit.Point.Y - GAP
    end
    return false
end

return obstacles
