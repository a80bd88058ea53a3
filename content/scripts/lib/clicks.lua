-- What a click meant that the client heard from what lies behind, or in front.
local clicks = {}

local entities = 1 << Engine.Layers.IndexOf("Entity")

-- A metre on from the camera, towards where the player points.
function clicks.way()
    local eye, there = Engine.Camera.Main, Engine.Input.MousePosition
    local seen = eye:ViewportToWorld(Engine.Vector3(there.X / Engine.Screen.Width, there.Y / Engine.Screen.Height, 1))
    return Engine.Vector3.Normalize(seen - eye.Transform.Position)
end

-- Has the client tell what the click met behind somebody.
function clicks.pass(id)
    local hits, passed = Engine.Physics.RaycastAll(Engine.Ray(Engine.Camera.Main.Transform.Position, clicks.way()), math.huge, entities), {}
    for at = 0, #hits - 1 do
        local body = hits[at].Collider
        local owner = body.SceneObject:GetComponent(Kestrun.DataBehaviour)
        if owner and owner.id == id then passed[#passed + 1] = body end
    end
    if #passed == 0 then return end
    for _, body in ipairs(passed) do body.Enabled = false end
    local there = Engine.Input.MousePosition
    Kestrun.KxLuaWrapper.TouchScene(there.X, there.Y, 0)
    for _, body in ipairs(passed) do body.Enabled = true end
end

-- Whether it went by within so many metres of a place, on its way from the camera to (x, y, z).
function clicks.met(x, y, z, placeX, placeY, placeZ, wide)
    local eye = Engine.Camera.Main.Transform.Position
    local way, there = Engine.Vector3(x, y, z) - eye, Engine.Vector3(placeX, placeY, placeZ) - eye
    local part = Engine.Vector3.Dot(there, way) / Engine.Vector3.Dot(way, way)
    return part > 0 and (there - way * math.min(part, 1)):Length() < wide
end

return clicks
