-- The window that is shown while the game waits for the server. It prevents clicks immediately, but becomes visible only after a short
-- time. After a long time it can offer to give up.
local routines = require("routines")
local window = require("window")

-- Seconds until the window becomes visible, and from the start until the player can give up.
local SHOW_DELAY, CANCEL_DELAY = 0.3, 4
-- The circle turns by this many degrees per second.
local TURN_SPEED = 270

local Waiting = window.kind("UI/Windows/waiting.prefab")
local waiting = {}
local current

function Waiting:onOpened(text, onCancel)
    self:setText("panel/text", text)
    self:setVisible("veil/shade", false)
    self:setVisible("panel", false)
    self:setVisible("cancel", false)
    self:run(self.showCircle)
    if onCancel then
        self.escape = onCancel
        self:onClick("cancel", onCancel)
        self:run(self.showCancelButton)
    end
end

function Waiting:showCancelButton()
    routines.wait(CANCEL_DELAY)
    self:setVisible("cancel", true)
end

function Waiting:showCircle()
    routines.wait(SHOW_DELAY)
    self:setVisible("veil/shade", true)
    self:setVisible("panel", true)
    local circle = self:getPart("panel/circle")
    while true do
        circle.LocalEulerAngles = Engine.Vector3(0, 0, -Engine.Time.RealNow * TURN_SPEED % 360)
        routines.wait()
    end
end

-- Shows the window with a text. "onCancel" is optional, and is called if the player gives up.
function waiting.show(text, onCancel)
    waiting.hide()
    current = Waiting:open(text or "", onCancel)
end

function waiting.hide()
    if current then current:close() end
    current = nil
end

return waiting
