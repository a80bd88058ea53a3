-- A message that passes by itself. The next one takes its place.
local routines = require("routines")
local window = require("window")

local SECONDS = 3
-- Beside the text, together; and how wide a line can be between what else stands there.
local MARGINS, WIDEST = 64, 520
-- Above and below the lines.
local BORDER = 20

local Hint = window.kind("UI/Windows/hint.prefab")
-- The keys stay with the window below.
Hint.layer = "Hints"

local hint = {}
local shown

function Hint:opened(text)
    self:write("panel/text", text)
    local lines = self:part("panel/text", Engine.Text)
    local least = self.root.SizeDelta.Y
    self.root.SizeDelta = Engine.Vector2(math.min(lines.PreferredWidth + MARGINS, WIDEST), least)
    -- How high they are depends on how wide they may be.
    self.root.SizeDelta = Engine.Vector2(self.root.SizeDelta.X, math.max(least, lines.PreferredHeight + BORDER))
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
