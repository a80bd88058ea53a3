-- What the camera mustn't stand in: trees, rocks, and whatever else is solid. What only stands before the hero goes by itself.
local DOWN = Engine.Vector3(0, -1, 0)
-- Nothing is so many metres higher than the camera, and no more than so many crowns are one above the other.
local ABOVE, MOST = 14, 4
-- A tree's crown, for a tree of the usual size: how high its tip is, and by its kind how high its lowest needles are and how far they
-- reach. Below them there is only its trunk.
local HIGH, TRUNK = 9.6, 0.5
local TREES = { larch = { bare = 2.2, wide = 2.6 }, wood = { bare = 0.8, wide = 2.5 } }
-- These go by themselves also where the camera stands in them.
local THIN = { banner = true, menhir = true, ring = true }
local HAIR = 0.01

local obstacles = {}
local layers = 1 << Engine.Layers.IndexOf("Default") | 1 << Engine.Layers.IndexOf("ModelNormal")

local function isInTree(tree, kind, x, y, z)
    local foot, size = tree.Position, tree.LocalScale.X
    local up = (y - foot.Y) / size
    local wide = up < kind.bare and TRUNK or math.max(0, kind.wide * (HIGH - up) / (HIGH - kind.bare))
    return (x - foot.X) ^ 2 + (z - foot.Z) ^ 2 < (wide * size) ^ 2
end

-- Whether a place is inside something.
function obstacles.contains(x, y, z)
    local top = y + ABOVE
    for _ = 1, MOST do
        local ray = Engine.Ray(Engine.Vector3(x, top, z), DOWN)
        if Engine.Physics.Reach(ray, top - y, layers) == math.huge then return false end
        local _, hit = Engine.Physics.Raycast(ray, top - y, layers)
        local thing = hit.Transform
        local kind = thing.SceneObject.Name:match("^%a+")
        if not THIN[kind] and (not TREES[kind] or isInTree(thing, TREES[kind], x, y, z)) then return true end
        -- A ray doesn't meet what it begins in.
        top = hit.Point.Y - HAIR
    end
    return false
end

return obstacles
