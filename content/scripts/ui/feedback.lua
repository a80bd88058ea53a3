-- Where players say what could be better: they collect lines, and send them together.
local events = require("events")
local http = require("http")
local window = require("window")

local Feedback = window.kind("UI/Windows/feedback.prefab")

function Feedback:opened(address)
    self.address, self.lines = address, {}
    self.input = self:part("input", Engine.InputField)
    self.sending = self:part("send", Engine.Button)
    self.sending.Interactable = false

    self:listen(self.input.Submitted, function() self:add() end)
    self:click("add", self.add)
    self:click("send", function() self:run(self.send) end)
    self:click("close", self.close)
    self:on(events.NET_ERROR, function() self:close() end)
end

function Feedback:add()
    local line = self.input.Value
    if line == "" then return end
    table.insert(self.lines, line)
    self:row("list/view/lines/line"):Find("text"):GetComponent(Engine.Text).Value = line
    self.input.Value = ""
    self.sending.Interactable = true
end

function Feedback:send()
    self.sending.Interactable = false
    self:write("answer", "Sending…")
    local answer = http.post(self.address, { text = table.concat(self.lines, "\n") })
    self:write("answer", answer or "Nobody answered. Try again later.")
    self.sending.Interactable = answer == nil
end

return Feedback
