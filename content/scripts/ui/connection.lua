-- Says beside the game what may soon end it: a slow connection, one over which nothing comes any more, or an empty battery.
local texts = require("texts")

local helper = Kestrun.KxLuaHelper
-- Milliseconds on the way to the server. So long it takes after two seconds without an answer.
local SLOW, SILENT = 250, 1000
-- Percent that the battery holds.
local EMPTY = 10

local connection = {}
connection.__index = connection

-- For a window with the part "connection".
function connection.at(window) return setmetatable({ window = window }, connection) end

-- Each frame.
function connection:step()
    local delay = helper.GetDelayTime()
    local state = delay >= SILENT and "silentServer" or delay >= SLOW and "slowConnection" or
        helper.GetBatteryLevel() <= EMPTY and "emptyBattery" or nil
    if state == self.state then return end
    self.state = state
    self.window:show("connection", state ~= nil)
    if state then self.window:write("connection", texts[state]) end
end

return connection
