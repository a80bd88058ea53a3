-- Lets the hero bend down to an entity, to pick something up or to help another player. A moment later the hero stands
-- up again.
local entities = require("entities")
local data = require("data")
local events = require("events")
local actions = require("play.actions")
local riding = require("play.riding")
local routines = require("routines")
local server = require("server")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
local DURATION = tables.parameter("bendTime")

-- Degrees per second with which heroes turn to the entity.
local bending = { TURN_SPEED = 500 }
-- The entity to which the hero bends down, or nil.
local target

local function standUp() wrapper.OnUpdateCollectState(entities.heroId, false) end

function bending.getTarget() return target end

-- Starts bending down, and sends a request about the entity to the server. If the server refuses it, the hero stands up
-- at once. The result of a successful request is an event of its own.
function bending.start(entity, request)
    local hero = entities.getHero()
    actions.start({
        allowedStates = actions.STANDING,
        try = function()
            riding.dismount(hero)
            local isGradual = true
            wrapper.FaceToPoint(hero.id, entity.x, hero.y, entity.z, isGradual, bending.TURN_SPEED)
            wrapper.OnUpdateCollectState(hero.id, true)
        end,
        hasStarted = function() return hero.state == entities.GATHERING end,
        undo = standUp,
        onStarted = function()
            target = entity
            server.request(request, { eid = entity.id }, function(reply)
                if reply.retcode ~= 0 and target == entity then standUp() end
            end)
            routines.start(function()
                routines.wait(DURATION)
                if target == entity then standUp() end
            end)
        end,
    })
end

events.listen(events.HERO_REMOVED, function() target = nil end)

data.listen(data.HERO, function(record)
    if record.state and record.state ~= entities.GATHERING then target = nil end
end)

return bending
