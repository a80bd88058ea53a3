-- The place in the scene where a hero shows himself. The player turns him by dragging.
local assets = require("assets")
local callings = require("callings")
local events = require("events")
local kestrel = require("ui.kestrel")
local looks = require("looks")
local routines = require("routines")

local PLACE, LAYER = "stage", "Entity"
-- Lies at his feet, also where the sun throws no shadows.
local SPOT = "Prefab/Role/Common/shadow.prefab"
-- Seconds from one move to the next.
local FADE = 0.3
-- Degrees for each pixel.
local TURN = 0.4

local stage = {}
-- By the files that they come from. They go with their scene.
local models = {}
local shown, greeting
-- Degrees to which the scene's camera looks by itself.
local usual

local function load(path)
    local model = assets.load(path, Engine.Template):Instantiate()
    model.Transform:SetParent(Engine.SceneObject.Find(PLACE).Transform, false)
    assets.load(SPOT, Engine.Template):Instantiate().Transform:SetParent(model.Transform, false)
    -- There it gets its light and throws a shadow.
    Kestrun.KxLuaWrapper.SetGOLayer(model, LAYER)
    return model
end

-- Greets the player, then stands and waits.
local function greet(path)
    if IsNull(models[path]) then models[path] = load(path) end
    local model = models[path]
    model:SetActive(true)
    model.Transform.LocalRotation = Engine.Quaternion.Identity
    local moves = model:GetComponent(Engine.AnimationPlayer)
    moves:PlayClip("show")
    routines.wait(moves:get_Item("show").Length - FADE)
    moves:CrossFade("stand", FADE)
end

-- Somebody of a calling, in what he wears.
function stage.show(prof, worn)
    kestrel.wake()
    local path = ("%s%s.prefab"):format(callings[prof].model, looks.of(worn or {}))
    if shown == path and not IsNull(models[path]) then return end
    if greeting then routines.stop(greeting) end
    if not IsNull(models[shown]) then models[shown]:SetActive(false) end
    shown = path
    greeting = routines.start(greet, path)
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
