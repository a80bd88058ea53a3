-- Shows a hero in the scene before the game, while the player selects or creates one. The player can turn the hero by dragging.
local assets = require("assets")
local callings = require("callings")
local events = require("events")
local gear = require("gear")
local kestrel = require("ui.kestrel")
local routines = require("routines")
local tables = require("tables")

-- The object on which the hero stands. Only models on the layer get the scene's light and cast shadows.
local STAGE, LAYER = "stage", "Entity"
-- A dark spot on the ground. It is visible even if shadows are switched off.
local SHADOW = "Prefab/Role/Common/shadow.prefab"
local SPINE = "Bip001/Bip001 Pelvis/Bip001 Spine"
-- Seconds in which one motion changes into the next.
local MOTION_FADE = 0.3
local DEGREES_PER_PIXEL = 0.4
-- The parts of the body that an item replaces, by its place on the body. The first one is for the column "model1" of the table
-- "magical_list", the second one for "model2".
local BODY_PARTS = { [gear.HEAD] = { "head", "body" }, [gear.HANDS] = { "weaponLeft", "weaponRight" } }

local stage = {}
-- The models that were created for this scene, by the path of the calling's model and the items that the hero wears.
local models = {}
-- The key of the current model, and the routine that loads it and lets it greet the player.
local shownKey, greetRoutine
-- The original direction of the scene's camera in degrees.
local cameraYaw

local function addPart(template, parent)
    local part = template:Instantiate()
    part.Transform:SetParent(parent, false)
    return part
end

-- Shows a hat or weapon instead of a part of the body. The model of a calling contains all hats and weapons, but hides them.
local function replacePart(model, bodyPart, modelId)
    local row = tables.row("model", modelId)
    local part = row and model.Transform:Find(row.modelPrefabName:match("^[^.]+"))
    if not part then return end
    part.SceneObject:SetActive(true)
    model.Transform:Find(bodyPart).SceneObject:SetActive(false)
end

-- Lets a model wear items. Items that the content doesn't know can't be shown.
local function dress(model, items)
    for _, item in ipairs(items) do
        local row = tables.row("magical_list", item)
        local bodyParts = row and BODY_PARTS[row.showType]
        if bodyParts then
            replacePart(model, bodyParts[1], row.model1)
            replacePart(model, bodyParts[2], row.model2)
        end
    end
end

-- Creates the model of a hero that wears items. The path of what it wears on its back is optional.
local function createModel(bodyPath, backPath, items)
    -- All files are loaded before anything is created. If the player selects another hero meanwhile, nothing is left behind.
    local body, shadow = assets.load(bodyPath, Engine.Template), assets.load(SHADOW, Engine.Template)
    local back = backPath and assets.load(backPath, Engine.Template)
    local model = addPart(body, Engine.SceneObject.Find(STAGE).Transform)
    dress(model, items)
    addPart(shadow, model.Transform)
    if back then addPart(back, model.Transform:Find(SPINE)) end
    Kestrun.KxLuaWrapper.SetGOLayer(model, LAYER)
    return model
end

-- Shows a model, and plays its greeting. Runs as a routine.
local function showModel(key, bodyPath, backPath, items)
    if IsNull(models[key]) then models[key] = createModel(bodyPath, backPath, items) end
    local model = models[key]
    model:SetActive(true)
    model.Transform.LocalRotation = Engine.Quaternion.Identity
    local animation = model:GetComponent(Engine.AnimationPlayer)
    animation:PlayClip("show")
    routines.wait(animation:get_Item("show").Length - MOTION_FADE)
    animation:CrossFade("stand", MOTION_FADE)
end

-- Returns the path of the model that a hero with these items wears on its back, or nil. In the game, this model is part of an effect.
-- Items that the content doesn't know can't be shown.
local function findBackPath(items)
    for _, item in ipairs(items) do
        local row = tables.row("magical_list", item)
        if row and row.showType == gear.BACK then
            local model = tables.row("model", tables.row("effect", row.effectId1).modelId)
            return ("%s/%s"):format(model.path, model.modelPrefabName)
        end
    end
end

-- Shows a hero of a calling. The items that it wears are optional.
function stage.show(prof, items)
    kestrel.start()
    items = items or {}
    local bodyPath, backPath = callings[prof].model, findBackPath(items)
    local key = ("%s %s"):format(bodyPath, table.concat(items, " "))
    if shownKey == key and not IsNull(models[key]) then return end
    if greetRoutine then routines.stop(greetRoutine) end
    if not IsNull(models[shownKey]) then models[shownKey]:SetActive(false) end
    shownKey = key
    greetRoutine = routines.start(showModel, key, bodyPath, backPath, items)
end

-- The models are removed with their scene. The last one may still be loading.
events.listen(events.SCENE_CHANGE, function()
    if greetRoutine then routines.stop(greetRoutine) end
    shownKey, greetRoutine, cameraYaw = nil, nil, nil
end)

-- Turns the camera so far that the hero is in the middle of a part of the window. This is only necessary in a narrow window, where the
-- hero would otherwise be at the edge.
local function keepHeroInPart(window, path)
    local camera = Engine.Camera.Main
    local position, hero = camera.Transform.Position, Engine.SceneObject.Find(STAGE).Transform.Position
    local heroYaw = math.deg(math.atan(hero.X - position.X, hero.Z - position.Z))
    cameraYaw = cameraYaw or camera.Transform.LocalEulerAngles.Y
    window:onResize(function(width)
        -- The part is at the left edge of the window. So its middle is "1 - partWidth / width" of the way from the window's middle to that
        -- edge. The tangent of the camera's angle grows evenly on this way.
        local partWidth = window:getPart(path).Rect.Width
        local offset = (1 - partWidth / width) * math.tan(math.rad(camera.FieldOfView / 2)) * camera.Aspect
        local yaw = heroYaw + math.deg(math.atan(offset))
        -- The camera never turns farther to the right than at first.
        camera.Transform.LocalEulerAngles = Engine.Vector3(0, math.min(cameraYaw, yaw), 0)
    end)
end

-- Lets the player turn the hero by dragging over a part of a window.
function stage.enableTurning(window, path)
    keepHeroInPart(window, path)
    local trigger = Kestrun.UIEventTrigger.Get(window:getPart(path).SceneObject)
    window:listen(trigger.onDrag, function(pointer)
        local model = models[shownKey]
        if not IsNull(model) then model.Transform:Rotate(Engine.Vector3(0, 1, 0), -pointer.Delta.X * DEGREES_PER_PIXEL) end
    end)
end

return stage
