-- The place in the scene where a hero shows himself. The player turns him by dragging.
local callings = require("callings")
local routines = require("routines")

local PLACE = "stage"
local FADE = 0.3
-- Degrees for each pixel.
local TURN = 0.4

local stage = {}
local models, shown, dance = {}, 0, nil

local function load(prof)
    local place = Engine.SceneObject.Find(PLACE).Transform
    local model = Kestrun.KxLuaHelper.LoadGoInstance(callings[prof].model)
    model.Transform:SetParent(place, false)
    return model
end

-- Greets the player, then stands and waits.
local function greet(model)
    local moves = model:GetComponent(Engine.AnimationPlayer)
    moves:PlayClip("show")
    routines.wait(moves:get_Item("show").Length - FADE)
    moves:CrossFade("stand", FADE)
end

-- Models go with their scene.
function stage.show(prof)
    if IsNull(models[shown]) then models, shown = {}, nil end
    if shown == prof then return end
    if shown then models[shown]:SetActive(false) end
    if dance then routines.stop(dance) end
    shown = prof
    models[prof] = models[prof] or load(prof)
    models[prof]:SetActive(true)
    models[prof].Transform.LocalRotation = Engine.Quaternion.Identity
    dance = routines.start(greet, models[prof])
end

-- Lets the player turn the hero by dragging over a part of a window.
function stage.turnBy(window, path)
    local trigger = Kestrun.UIEventTrigger.Get(window:part(path).SceneObject)
    window:listen(trigger.onDrag, function(pointer)
        models[shown].Transform:Rotate(Engine.Vector3(0, 1, 0), -pointer.Delta.X * TURN)
    end)
end

return stage
