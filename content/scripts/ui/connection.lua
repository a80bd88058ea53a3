-- Says beside the game that the connection is slow, or that nothing comes over it any more.
local texts = require("texts")

-- Milliseconds on the way to the server. So long it takes after two seconds without an answer.
local SLOW, SILENT = 250, 1000

local connection = {}
connection.__index = connection

-- For a window with the part "connection".
function connection.at(window) return setmetatable({ window = window }, connection) end

-- Each frame.
function connection:step()
    local delay = Kestrun.KxLuaHelper.GetDelayTime()
    local state = delay >= SILENT and "silentServer" or delay >= SLOW and "slowConnection" or nil
    if state == self.state then return end
    self.state = state
    self.window:show("connection", state ~= nil)
    if state then self.window:write("connection", texts[state]) end
end

return connection
