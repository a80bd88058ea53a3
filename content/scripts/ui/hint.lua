-- A message that passes by itself. The next one takes its place.
local routines = require("routines")
local window = require("window")

local SECONDS = 3
-- Beside the text, together.
local MARGINS = 64

local Hint = window.kind("UI/Windows/hint.prefab")
-- The keys stay with the window below.
Hint.layer = "Hints"

local hint = {}
local shown

function Hint:opened(text)
    self:write("panel/text", text)
    local width = self:part("panel/text", Engine.Text).PreferredWidth + MARGINS
    self.root.SizeDelta = Engine.Vector2(math.min(width, self.root.Parent.Rect.Width), self.root.SizeDelta.Y)
    self:run(function()
        routines.wait(SECONDS)
        self:close()
    end)
end

function hint.show(text)
    if shown then shown:close() end
    shown = Hint:open(text)
end

return hint
