-- The hero bends down for something or somebody, and stands up again a moment later.
local beings = require("beings")
local data = require("data")
local events = require("events")
local press = require("play.press")
local riding = require("play.riding")
local routines = require("routines")
local server = require("server")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
local TIME = tables.parameter("bendTime")
-- Degrees a second by which he turns to it.
local TURN = 500

local bending = { TURN = TURN }
-- For whom he does; nil while he stands.
local whom

local function stand() wrapper.OnUpdateCollectState(beings.heroId, false) end

function bending.whom() return whom end

-- The server hears a request about it, and what comes of that tells everybody. When it refuses, he stands at once.
function bending.to(being, request)
    local own = beings.hero()
    press.make({
        from = press.STANDING,
        try = function()
            riding.getOff(own)
            wrapper.FaceToPoint(own.id, being.x, own.y, being.z, true, TURN)
            wrapper.OnUpdateCollectState(own.id, true)
        end,
        shows = function() return own.state == beings.BENDS end,
        undo = stand,
        begun = function()
            whom = being
            server.ask(request, { eid = being.id }, function(reply)
                if reply.retcode ~= 0 and whom == being then stand() end
            end)
            routines.start(function()
                routines.wait(TIME)
                if whom == being then stand() end
            end)
        end,
    })
end

-- He isn't there any more to stand up.
events.listen(events.PARTED, function() whom = nil end)

data.listen(data.HERO, function(record)
    if record.state and record.state ~= beings.BENDS then whom = nil end
end)

return bending
