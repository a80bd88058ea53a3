-- Finds out where entities are on the screen, and whether the player sees them.
local visibility = {}

-- Metres above an entity's feet. If the player sees its chest, the entity counts as visible. Of a near entity, sometimes only the head is
-- on the screen.
local CHEST, HEAD = 0.5, 1.6
local DOWN = Engine.Vector3(0, -1, 0)
-- The client sets this keyword of a material while the object is transparent.
local FADED_KEYWORD = "DITHER"

-- The height in metres is optional in all functions. The default is the chest.
local function getPoint(entity, height) return Engine.Vector3(entity.x, entity.y + (height or CHEST), entity.z) end

-- Returns the position of an entity on the screen: two numbers from 0 to 1, starting at the lower left corner. Returns nil if the entity
-- is behind the camera.
function visibility.getScreenPosition(entity, height)
    local position = Engine.Camera.Main:WorldToViewport(getPoint(entity, height))
    if position.Z > 0 then return position.X, position.Y end
end

-- Returns the angle of the direction from the middle of the screen to an entity. An entity behind the camera is below the screen.
function visibility.getScreenAngle(entity, height)
    local position = Engine.Camera.Main.Transform:InverseTransformPoint(getPoint(entity, height))
    return math.atan(position.Y + math.min(position.Z, 0), position.X)
end

function visibility.isOnScreen(entity, height)
    local x, y = visibility.getScreenPosition(entity, height)
    return x ~= nil and x > 0 and x < 1 and y > 0 and y < 1
end

-- Returns whether the chest or the head of an entity is on the screen.
function visibility.isPartlyOnScreen(entity) return visibility.isOnScreen(entity) or visibility.isOnScreen(entity, HEAD) end

-- Returns whether something at a position is between the camera and an entity, within a distance in metres from the direct line.
function visibility.isInFrontOf(position, entity, distance)
    local camera = Engine.Camera.Main.Transform.Position
    local cameraX, cameraZ = camera.X - entity.x, camera.Z - entity.z
    local positionX, positionZ = position.x - entity.x, position.z - entity.z
    local isOnCameraSide = positionX * cameraX + positionZ * cameraZ > 0
    local isNearLine = math.abs(positionX * cameraZ - positionZ * cameraX) < distance * math.sqrt(cameraX ^ 2 + cameraZ ^ 2)
    return isOnCameraSide and isNearLine
end

-- Returns whether something at a position is right before the camera, within a distance in metres. Then it fills the screen.
function visibility.fillsView(position, distance)
    local camera = Engine.Camera.Main.Transform
    local x, z, forward = position.x - camera.Position.X, position.z - camera.Position.Z, camera.Forward
    local isNear, isAhead = x ^ 2 + z ^ 2 < distance ^ 2, x * forward.X + z * forward.Z > 0
    return isNear and isAhead
end

-- Returns whether the client has faded the rock or tree below a position, because it stands between the camera and the hero.
function visibility.isFaded(x, y, z)
    local layers = 1 << Engine.Layers.IndexOf("Default") | 1 << Engine.Layers.IndexOf("ModelNormal")
    local isFound, hit = Engine.Physics.Raycast(Engine.Ray(Engine.Vector3(x, y, z), DOWN), math.huge, layers)
    local renderer = isFound and hit.Transform.SceneObject:GetComponent(Engine.MeshRenderer)
    local material = renderer and renderer.SharedMaterial
    return material and material:HasKeyword(FADED_KEYWORD) or false
end

return visibility
