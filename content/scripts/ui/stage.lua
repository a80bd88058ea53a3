-- The place in the scene where a hero shows himself. The player turns him by dragging.
local assets = require("assets")
local callings = require("callings")
local events = require("events")
local gear = require("gear")
local kestrel = require("ui.kestrel")
local outfits = require("outfits")
local routines = require("routines")
local tables = require("tables")

local PLACE, LAYER = "stage", "Entity"
-- Lies at his feet, also where the sun throws no shadows.
local SPOT = "Prefab/Role/Common/shadow.prefab"
local SPINE = "Bip001/Bip001 Pelvis/Bip001 Spine"
-- Seconds from one move to the next.
local FADE = 0.3
-- Degrees for each pixel.
local TURN = 0.4

local stage = {}
-- By the files that they come from, with what hangs on their backs. They go with their scene.
local models = {}
local shown, greeting
-- Degrees to which the scene's camera looks by itself.
local usual

local function add(template, parent)
    local part = template:Instantiate()
    part.Transform:SetParent(parent, false)
    return part
end

-- Nobody stands there before all is, or he would stay when the player has chosen another one meanwhile.
local function load(path, back)
    local body, spot = assets.load(path, Engine.Template), assets.load(SPOT, Engine.Template)
    back = back and assets.load(back, Engine.Template)
    local model = add(body, Engine.SceneObject.Find(PLACE).Transform)
    add(spot, model.Transform)
    if back then add(back, model.Transform:Find(SPINE)) end
    -- There it gets its light and throws a shadow.
    Kestrun.KxLuaWrapper.SetGOLayer(model, LAYER)
    return model
end

-- Greets the player, then stands and waits.
local function greet(look, path, back)
    if IsNull(models[look]) then models[look] = load(path, back) end
    local model = models[look]
    model:SetActive(true)
    model.Transform.LocalRotation = Engine.Quaternion.Identity
    local moves = model:GetComponent(Engine.AnimationPlayer)
    moves:PlayClip("show")
    routines.wait(moves:get_Item("show").Length - FADE)
    moves:CrossFade("stand", FADE)
end

-- The file of what somebody wears on his back, if he does. In the game it is an effect.
local function findBack(worn)
    for _, item in ipairs(worn) do
        local row = tables.row("magical_list", item)
        if row.showType == gear.BACK then
            local model = tables.row("model", tables.row("effect", row.effectId1).modelId)
            return ("%s/%s"):format(model.path, model.modelPrefabName)
        end
    end
end

-- Somebody of a calling, in what he wears.
function stage.show(prof, worn)
    kestrel.wake()
    local path, back = ("%s%s.prefab"):format(callings[prof].model, outfits.getModelSuffix(worn or {})), findBack(worn or {})
    local look = path .. (back or "")
    if shown == look and not IsNull(models[look]) then return end
    if greeting then routines.stop(greeting) end
    if not IsNull(models[shown]) then models[shown]:SetActive(false) end
    shown = look
    greeting = routines.start(greet, look, path, back)
end

-- The stage goes with its scene, perhaps before the hero has come.
events.listen(events.SCENE_CHANGE, function()
    if greeting then routines.stop(greeting) end
    shown, greeting, usual = nil, nil, nil
end)

-- Who would stand at a narrow window's edge is seen in the middle of a part of it.
local function frame(window, path)
    local camera = Engine.Camera.Main
    local eye, place = camera.Transform.Position, Engine.SceneObject.Find(PLACE).Transform.Position
    local way = math.deg(math.atan(place.X - eye.X, place.Z - eye.Z))
    usual = usual or camera.Transform.LocalEulerAngles.Y
    window:fit(function(wide)
        local aside = (1 - window:part(path).Rect.Width / wide) * math.tan(math.rad(camera.FieldOfView / 2)) * camera.Aspect
        camera.Transform.LocalEulerAngles = Engine.Vector3(0, math.min(usual, way + math.deg(math.atan(aside))), 0)
    end)
end

-- Lets the player turn the hero by dragging over a part of a window, in which he stands.
function stage.turnBy(window, path)
    frame(window, path)
    local trigger = Kestrun.UIEventTrigger.Get(window:part(path).SceneObject)
    window:listen(trigger.onDrag, function(pointer)
        local model = models[shown]
        if not IsNull(model) then model.Transform:Rotate(Engine.Vector3(0, 1, 0), -pointer.Delta.X * TURN) end
    end)
end

return stage
