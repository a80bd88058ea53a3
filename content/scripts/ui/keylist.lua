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
    panelLayout.placePanel(self)
    self:onClick("panel/close", self.close)
end

Keylist.enter = Keylist.close
Keylist.escape = Keylist.close

return Keylist
