-- For who plays with his fingers: a stick that leads the hero, and round buttons for what others have keys for. They come
-- with the first touch.
local controls = require("play.controls")
local prompt = require("play.prompt")
local keys = require("keys")

-- What makes room: the messages begin above the stick, the words about a skill above the round buttons.
local RAISED = { messages = 206, skill = 160 }
-- How far the knob goes from the stick's middle, as a part of its radius.
local REACH = 0.6

local key = Engine.Key
local BUTTONS = { take = key.E, roll = key.Space, ride = key.R, next = key.Tab }

local touch = {}

-- Those on the stick, in the order in which they came. The first one leads the hero, and when it is lifted the next.
local fingers = {}

local function placeOf(finger)
    for place, other in ipairs(fingers) do
        if other.PointerId == finger.PointerId then return place end
    end
end

local function bindStick(window, path)
    local rect, knob = window:part(path), window:part(path .. "/knob")
    local trigger = Kestrun.UIEventTrigger.Get(rect.SceneObject)
    local function lead()
        local x, y, radius = 0, 0, rect.Rect.Width / 2
        if fingers[1] then
            local place, middle = fingers[1].Position, rect.Position
            x, y = (place.X - middle.X) / rect.LossyScale.X, (place.Y - middle.Y) / rect.LossyScale.Y
            local away = math.max(math.sqrt(x * x + y * y), radius * REACH)
            x, y = x / away, y / away
        end
        knob.AnchoredPosition = Engine.Vector2(x * radius * REACH, y * radius * REACH)
        controls.setStick(x, y)
    end
    local function move(finger)
        if not placeOf(finger) then table.insert(fingers, finger) end
        lead()
    end
    local function release(finger)
        local place = placeOf(finger)
        if place then table.remove(fingers, place) end
        lead()
    end
    window:listen(trigger.onDown, move)
    window:listen(trigger.onDrag, move)
    window:listen(trigger.onUp, release)
end

-- For a window with the parts "touch", "messages" and "skill".
function touch.bind(window)
    bindStick(window, "touch/stick")
    for name, code in pairs(BUTTONS) do
        local trigger = Kestrun.UIEventTrigger.Get(window:part("touch/" .. name).SceneObject)
        window:listen(trigger.onDown, function() controls.pressKey(code) end)
    end
end

-- Each frame.
function touch.step(window)
    if Engine.Input.TouchCount == 0 or window:part("touch").SceneObject.ActiveSelf then return end
    window:show("touch", true)
    keys.isTouchOnly = true
    prompt.refresh()
    -- Nobody has told it that a finger was lifted while it was hidden.
    fingers = {}
    window:part("touch/stick/knob").AnchoredPosition = Engine.Vector2(0, 0)
    for name, height in pairs(RAISED) do
        local part = window:part(name)
        part.AnchoredPosition = Engine.Vector2(part.AnchoredPosition.X, height)
    end
end

return touch
