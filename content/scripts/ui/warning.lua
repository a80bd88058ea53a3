-- Says beside the game what may soon end it: a slow connection, one over which nothing comes any more, or an empty battery. And
-- whether it is in vain, as nothing can be saved.
local lost = require("ui.connectionLost")
local server = require("server")
local texts = require("texts")

local helper = Kestrun.KxLuaHelper
-- Milliseconds on the way to the server. So long it takes after two seconds without an answer.
local SLOW, SILENT = 250, 1000
-- Percent that the battery holds.
local EMPTY = 10

local isUnsaved = false

local warning = {}
warning.__index = warning

-- For a window with the part "warning".
function warning.at(window) return setmetatable({ window = window }, warning) end

-- Each frame.
function warning:step()
    -- The question about a lost connection says it all.
    local delay = lost.isAsked() and 0 or helper.GetDelayTime()
    local state = delay >= SILENT and "silentServer" or isUnsaved and "unsavedHero" or delay >= SLOW and "slowConnection" or
        helper.GetBatteryLevel() <= EMPTY and "emptyBattery" or nil
    if state == self.state then return end
    self.state = state
    self.window:show("warning", state ~= nil)
    if state then self.window:write("warning", texts[state]) end
end

server.listen("Saving", function(told) isUnsaved = told.fails end)

return warning
