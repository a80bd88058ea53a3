-- A window in which players write what could be better. They collect lines, and send all of them together to a web server. The game doesn't
-- open it. It is an example for new windows, and uses most functions of the module "window".
local events = require("events")
local http = require("http")
local window = require("window")

local Feedback = window.kind("UI/Windows/feedback.prefab")

function Feedback:onOpened(address)
    self.address, self.lines = address, {}
    self.input = self:getPart("input", Engine.InputField)
    self.sendButton = self:getPart("send", Engine.Button)
    self.sendButton.Interactable = false

    self:listen(self.input.Submitted, function() self:addLine() end)
    self:onClick("add", self.addLine)
    self:onClick("send", function() self:run(self.send) end)
    self:onClick("close", self.close)
    self:onEvent(events.NET_ERROR, function() self:close() end)
end

function Feedback:addLine()
    local line = self.input.Value
    if line == "" then return end
    table.insert(self.lines, line)
    local row = self:addRow("list/view/lines/line")
    row:Find("text"):GetComponent(Engine.Text).Value = line
    self.input.Value = ""
    self.sendButton.Interactable = true
end

function Feedback:send()
    self.sendButton.Interactable = false
    self:setText("answer", "Sending…")
    local answer = http.post(self.address, { text = table.concat(self.lines, "\n") })
    self:setText("answer", answer or "Nobody answered. Try again later.")
    self.sendButton.Interactable = answer == nil
end

return Feedback
