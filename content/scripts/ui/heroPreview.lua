-- The hero's own figure in a window: a copy of him that glows, and that the player turns by dragging.
local entities = require("entities")
local outfits = require("outfits")
local routines = require("routines")

local wrapper = Kestrun.KxLuaWrapper
-- Where no other camera sees it, and from where its own one looks: metres above its feet, and ahead.
local PLACE, EYE, AIM, AHEAD, VIEW = Engine.Vector3(0, 2000, 0), 1.25, 1.02, 5, 27
-- Pixels of his picture in a row for each unit of the design, at most.
local SHARPEST = 2
-- The sheen: how high its light stands, how narrow and how strong it is.
local SHOWN, SHEEN = 9, { 0.4, 60, 1 }
-- Degrees for each pixel.
local TURN = 0.4

local figure = {}

local function makeCamera(image)
    local rect, scale = image.Rect.Rect, math.min(image.Rect.LossyScale.X, SHARPEST)
    local object = Engine.SceneObject("figure", Engine.Camera)
    local camera = object:GetComponent(Engine.Camera)
    camera.Target = Engine.RenderTexture(math.floor(rect.Width * scale), math.floor(rect.Height * scale), 24, false)
    camera.Background, camera.FieldOfView, camera.Far, camera.Depth = Engine.Color(0, 0, 0, 0), VIEW, 20, -1
    camera.DrawsShadows = false
    camera.Transform.Position = PLACE + Engine.Vector3(0, EYE, AHEAD)
    camera.Transform:LookAt(PLACE + Engine.Vector3(0, AIM, 0))
    wrapper.EnableModelRTBloom(camera, true)
    return camera
end

-- In a part whose "picture" is a "RawImage", as long as the window is open.
function figure.show(window, path)
    if not entities.getHero() then return end
    local image = window:part(path .. "/picture", Engine.RawImage)
    local id, version = wrapper.CreateRoleOutlookEntity(entities.heroId, {}, 0, true, 0), outfits.version
    local model, camera, scale
    local function endCamera()
        camera.Target:Release()
        Engine.EngineObject.Destroy(camera.SceneObject)
    end
    -- He is as sharp as the screen, which the player can make larger.
    local function fit()
        if image.Rect.LossyScale.X == scale then return end
        if camera then endCamera() end
        scale, camera = image.Rect.LossyScale.X, makeCamera(image)
        image.Texture = camera.Target
    end
    -- What he has taken just before comes when the window is open already.
    local function dress()
        if outfits.version == version or not entities.getHero() then return end
        version = outfits.version
        wrapper.CreateRoleOutlookEntity(entities.heroId, {}, 0, true, id)
    end
    fit()
    window:atEnd(function()
        wrapper.RemoveEntity(id)
        endCamera()
    end)
    window:run(function()
        repeat
            routines.wait()
            model = wrapper.GetOutlookEntityObj(id)
        until model
        model.Transform.Position = PLACE
        wrapper.SetEntityMaterialEffect(id, SHOWN, SHEEN)
        window:show(path, true)
        while true do
            routines.wait()
            dress()
            fit()
        end
    end)
    window:listen(Kestrun.UIEventTrigger.Get(image.SceneObject).onDrag, function(pointer)
        if not IsNull(model) then model.Transform:Rotate(Engine.Vector3(0, 1, 0), -pointer.Delta.X * TURN) end
    end)
end

return figure
