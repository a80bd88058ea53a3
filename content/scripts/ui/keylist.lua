-- The window that lists what keys and mouse buttons do.
local keys = require("keys")
local panelLayout = require("ui.panelLayout")
local texts = require("texts")
local view = require("view")
local window = require("window")

local Keylist = window.kind("UI/Windows/keylist.prefab")

function Keylist:onOpened()
    for _, line in ipairs(texts.keys) do
        local row = view.new(self:addRow("panel/lines/line"))
        row:setText("does", line.does)
        for _, key in ipairs(line) do
            local keyView = view.new(row:addRow("keys/key"))
            keyView:setText("label", keys.getLabel(key))
        end
    end
    self:fitRows()
    panelLayout.placePanel(self)
    self:onClick("panel/close", self.close)
end

-- Makes the panel as high as its rows need. If it can't become higher, the rows move closer together.
function Keylist:fitRows()
    local panel, lines = self:getPart("panel"), self:getPart("panel/lines")
    local grid = lines:GetComponent(Engine.GridLayout)
    local margins = panel.Rect.Height - lines.Rect.Height
    local rowCount = math.ceil(#texts.keys / grid.Columns)
    local height = math.min(margins + rowCount * grid.CellSize.Y, panelLayout.MAX_HEIGHT)
    panel.SizeDelta = Engine.Vector2(panel.SizeDelta.X, height)
    grid.CellSize = Engine.Vector2(grid.CellSize.X, (height - margins) / rowCount)
end

Keylist.enter = Keylist.close
Keylist.escape = Keylist.close

return Keylist
