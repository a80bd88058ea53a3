-- What keys and mouse do in the valley.
local beside = require("ui.panelLayout")
local keys = require("keys")
local texts = require("texts")
local view = require("view")
local window = require("window")

local Keylist = window.kind("UI/Windows/keylist.prefab")

function Keylist:opened()
    for _, line in ipairs(texts.keys) do
        local row = view.at(self:row("panel/lines/line"))
        row:write("does", line.does)
        for _, key in ipairs(line) do view.at(row:row("keys/key")):write("label", keys.getLabel(key)) end
    end
    beside.panel(self)
    self:click("panel/close", self.close)
end

Keylist.enter = Keylist.close
Keylist.escape = Keylist.close

return Keylist
