-- Shows a warning at the edge of the game if the connection is slow or silent, if the battery is almost empty, or if the server can't
-- save the hero.
local connectionLost = require("ui.connectionLost")
local server = require("server")
local texts = require("texts")

local helper = Kestrun.KxLuaHelper
-- The delays of messages in milliseconds from which the connection counts as slow, and as silent. The client reports the second one after
-- two seconds without any reply.
local SLOW_DELAY, SILENT_DELAY = 250, 1000
-- In percent.
local LOW_BATTERY = 10

local isUnsaved = false

local warning = {}
warning.__index = warning

-- Creates the display in a window with the part "warning".
function warning.new(window) return setmetatable({ window = window }, warning) end

-- Returns the key of the text for the most important problem, or nil if there is none.
local function findProblem()
    -- If the connection is lost, there is already a question about it.
    local delay = connectionLost.isAsking() and 0 or helper.GetDelayTime()
    if delay >= SILENT_DELAY then return "silentServer" end
    if isUnsaved then return "unsavedHero" end
    if delay >= SLOW_DELAY then return "slowConnection" end
    if helper.GetBatteryLevel() <= LOW_BATTERY then return "emptyBattery" end
    return nil
end

-- Called in each frame.
function warning:step()
    local problem = findProblem()
    if problem == self.problem then return end
    self.problem = problem
    self.window:setVisible("warning", problem ~= nil)
    if problem then self.window:setText("warning", texts[problem]) end
end

server.listen("Saving", function(event) isUnsaved = event.fails end)

return warning
