-- The controls for touch screens: a stick that moves the hero, and round buttons for what others do by key. They appear with the first
-- touch.
local controls = require("play.controls")
local prompt = require("play.prompt")
local keys = require("keys")

-- The new positions of parts that must make room, in design units from the bottom: the messages are above the stick then, and the
-- explanation of a skill is above the buttons.
local RAISED_PARTS = { messages = 206, skill = 160 }
-- The knob moves at most this far from the middle of the stick, as a fraction of the stick's radius.
local KNOB_RANGE = 0.6

local key = Engine.Key
-- The keys that the buttons stand for.
local BUTTON_KEYS = { take = key.E, roll = key.Space, ride = key.R, next = key.Tab }

local touch = {}

-- The fingers on the stick, in the order in which they came. The first one moves the hero.
local fingers = {}

-- Returns the index of a finger in the list, or nil.
local function findFinger(finger)
    for index, other in ipairs(fingers) do
        if other.PointerId == finger.PointerId then return index end
    end
end

local function bindStick(window, path)
    local rect, knob = window:getPart(path), window:getPart(path .. "/knob")
    local trigger = Kestrun.UIEventTrigger.Get(rect.SceneObject)
    -- Moves the hero and the knob in the direction of the first finger, or stops both.
    local function update()
        local x, y, radius = 0, 0, rect.Rect.Width / 2
        if fingers[1] then
            local position, middle = fingers[1].Position, rect.Position
            x, y = (position.X - middle.X) / rect.LossyScale.X, (position.Y - middle.Y) / rect.LossyScale.Y
            -- Farther out, only the direction matters. Nearer to the middle, the hero moves slower.
            local distance = math.max(math.sqrt(x * x + y * y), radius * KNOB_RANGE)
            x, y = x / distance, y / distance
        end
        knob.AnchoredPosition = Engine.Vector2(x * radius * KNOB_RANGE, y * radius * KNOB_RANGE)
        controls.setStick(x, y)
    end
    local function onMove(finger)
        if not findFinger(finger) then table.insert(fingers, finger) end
        update()
    end
    local function onRelease(finger)
        local index = findFinger(finger)
        if index then table.remove(fingers, index) end
        update()
    end
    window:listen(trigger.onDown, onMove)
    window:listen(trigger.onDrag, onMove)
    window:listen(trigger.onUp, onRelease)
end

-- Connects the controls in a window with the parts "touch", "messages" and "skill".
function touch.bind(window)
    bindStick(window, "touch/stick")
    for name, code in pairs(BUTTON_KEYS) do
        local trigger = Kestrun.UIEventTrigger.Get(window:getPart("touch/" .. name).SceneObject)
        window:listen(trigger.onDown, function() controls.pressKey(code) end)
    end
end

-- Shows the controls if the player touches the screen while they are hidden. Called in each frame.
function touch.step(window)
    if Engine.Input.TouchCount == 0 or window:getPart("touch").SceneObject.ActiveSelf then return end
    window:setVisible("touch", true)
    keys.isTouchOnly = true
    prompt.refresh()
    -- While the stick was hidden, it got no events for fingers that were lifted.
    fingers = {}
    window:getPart("touch/stick/knob").AnchoredPosition = Engine.Vector2(0, 0)
    for name, height in pairs(RAISED_PARTS) do
        local part = window:getPart(name)
        part.AnchoredPosition = Engine.Vector2(part.AnchoredPosition.X, height)
    end
end

return touch
