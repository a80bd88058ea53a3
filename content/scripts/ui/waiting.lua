-- The wait circle. It keeps the player's hands off at once, but is seen only when the wait grows long. When it grows very
-- long, he may be offered to give up.
local routines = require("routines")
local window = require("window")

local PATIENCE, LONG = 0.3, 4
-- Degrees a second.
local SPEED = 270

local Waiting = window.kind("UI/Windows/waiting.prefab")
local waiting = {}
local shown

function Waiting:opened(text, giveUp)
    self:write("panel/text", text)
    self:show("veil/shade", false)
    self:show("panel", false)
    self:show("cancel", false)
    self:run(self.turn)
    if giveUp then
        self.escape = giveUp
        self:click("cancel", giveUp)
        self:run(self.offer)
    end
end

function Waiting:offer()
    routines.wait(LONG)
    self:show("cancel", true)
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

function waiting.show(text, giveUp)
    waiting.hide()
    shown = Waiting:open(text or "", giveUp)
end

function waiting.hide()
    if shown then shown:close() end
    shown = nil
end

return waiting
