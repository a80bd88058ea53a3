-- The wait circle. It keeps the player's hands off at once, but is seen only when the wait grows long.
local routines = require("routines")
local window = require("window")

local PATIENCE = 0.3
-- Degrees a second.
local SPEED = 270

local Waiting = window.kind("UI/Windows/waiting.prefab")
local waiting = {}
local shown

function Waiting:opened(text)
    self:write("panel/text", text)
    self:show("veil/shade", false)
    self:show("panel", false)
    self:run(self.turn)
end

function Waiting:turn()
    routines.wait(PATIENCE)
    self:show("veil/shade", true)
    self:show("panel", true)
    local circle = self:part("panel/circle")
    while true do
        circle.LocalEulerAngles = Engine.Vector3(0, 0, -Engine.Time.RealNow * SPEED % 360)
        routines.wait()
    end
end

function waiting.show(text)
    waiting.hide()
    shown = Waiting:open(text or "")
end

function waiting.hide()
    if shown then shown:close() end
    shown = nil
end

return waiting
