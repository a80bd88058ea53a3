-- The hero bends down for something or somebody, and stands up again a moment later.
local entities = require("entities")
local data = require("data")
local events = require("events")
local actions = require("play.actions")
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

local function stand() wrapper.OnUpdateCollectState(entities.heroId, false) end

function bending.getTarget() return whom end

-- The server hears a request about it, and what comes of that tells everybody. When it refuses, he stands at once.
function bending.start(entity, request)
    local own = entities.getHero()
    actions.start({
        from = actions.STANDING,
        try = function()
            riding.dismount(own)
            wrapper.FaceToPoint(own.id, entity.x, own.y, entity.z, true, TURN)
            wrapper.OnUpdateCollectState(own.id, true)
        end,
        shows = function() return own.state == entities.GATHERING end,
        undo = stand,
        begun = function()
            whom = entity
            server.request(request, { eid = entity.id }, function(reply)
                if reply.retcode ~= 0 and whom == entity then stand() end
            end)
            routines.start(function()
                routines.wait(TIME)
                if whom == entity then stand() end
            end)
        end,
    })
end

-- He isn't there any more to stand up.
events.listen(events.HERO_REMOVED, function() whom = nil end)

data.listen(data.HERO, function(record)
    if record.state and record.state ~= entities.GATHERING then whom = nil end
end)

return bending
