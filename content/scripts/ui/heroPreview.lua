-- Shows the player's hero in a window. The player can turn it by dragging. It is a copy that stands far above the scene, where only a
-- camera of its own sees it.
local entities = require("entities")
local outfits = require("outfits")
local routines = require("routines")

local wrapper = Kestrun.KxLuaWrapper
local POSITION = Engine.Vector3(0, 2000, 0)
-- In metres: the height of the camera, the height of the point that it looks at, and its distance.
local CAMERA_HEIGHT, TARGET_HEIGHT, CAMERA_DISTANCE = 1.25, 1.02, 5
-- In degrees.
local FIELD_OF_VIEW = 27
-- The image has at most this many pixels for each design unit.
local MAX_DENSITY = 2
-- The number of the material effect that lets the hero shine. Its parameters are the height of the light, its sharpness and its strength.
local SHINE, SHINE_PARAMETERS = 9, { 0.4, 60, 1 }
local DEGREES_PER_PIXEL = 0.4

local heroPreview = {}

local function createCamera(image)
    local area, scale = image.Rect.Rect, math.min(image.Rect.LossyScale.X, MAX_DENSITY)
    local object = Engine.SceneObject("figure", Engine.Camera)
    local camera = object:GetComponent(Engine.Camera)
    local depthBits, hasHighRange = 24, false
    camera.Target = Engine.RenderTexture(math.floor(area.Width * scale), math.floor(area.Height * scale), depthBits, hasHighRange)
    camera.Background, camera.FieldOfView = Engine.Color(0, 0, 0, 0), FIELD_OF_VIEW
    camera.Far, camera.Depth, camera.DrawsShadows = 20, -1, false
    camera.Transform.Position = POSITION + Engine.Vector3(0, CAMERA_HEIGHT, CAMERA_DISTANCE)
    camera.Transform:LookAt(POSITION + Engine.Vector3(0, TARGET_HEIGHT, 0))
    wrapper.EnableModelRTBloom(camera, true)
    return camera
end

-- Creates a figure that looks like the hero, and returns its ID. With the ID of an existing figure, updates that one instead.
local function createFigure(id)
    local extraItems, rideModelId, showsEffects = {}, 0, true
    return wrapper.CreateRoleOutlookEntity(entities.heroId, extraItems, rideModelId, showsEffects, id or 0)
end

-- Shows the hero in a part of a window until the window closes. The part needs a "RawImage" named "picture".
function heroPreview.show(window, path)
    if not entities.getHero() then return end
    local image = window:getPart(path .. "/picture", Engine.RawImage)
    local id, outfitVersion = createFigure(), outfits.version
    local model, camera, scale

    local function removeCamera()
        camera.Target:Release()
        Engine.EngineObject.Destroy(camera.SceneObject)
    end
    -- Creates the camera again if the player has resized the game's window, so that the image is as sharp as the screen.
    local function updateCamera()
        if image.Rect.LossyScale.X == scale then return end
        if camera then removeCamera() end
        scale, camera = image.Rect.LossyScale.X, createCamera(image)
        image.Texture = camera.Target
    end
    -- The hero can put on an item that it took just before the window opened.
    local function updateOutfit()
        if outfits.version == outfitVersion or not entities.getHero() then return end
        outfitVersion = outfits.version
        createFigure(id)
    end

    updateCamera()
    window:onClose(function()
        wrapper.RemoveEntity(id)
        removeCamera()
    end)
    window:run(function()
        repeat
            routines.wait()
            model = wrapper.GetOutlookEntityObj(id)
        until model
        model.Transform.Position = POSITION
        wrapper.SetEntityMaterialEffect(id, SHINE, SHINE_PARAMETERS)
        window:setVisible(path, true)
        while true do
            routines.wait()
            updateOutfit()
            updateCamera()
        end
    end)
    window:listen(Kestrun.UIEventTrigger.Get(image.SceneObject).onDrag, function(pointer)
        if not IsNull(model) then model.Transform:Rotate(Engine.Vector3(0, 1, 0), -pointer.Delta.X * DEGREES_PER_PIXEL) end
    end)
end

return heroPreview
