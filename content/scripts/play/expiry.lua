-- Lets items on the ground blink before the server removes them.
local entities = require("entities")
local nameplates = require("play.nameplates")
local routines = require("routines")
local server = require("server")

-- Seconds from one change to the next.
local BLINK_PAUSE = 0.35
-- The numbers of the client for how an entity is drawn.
local NORMAL, FADED = 0, 8

local function setFaded(item, isFaded)
    local effectArguments = { isFaded }
    Kestrun.KxLuaWrapper.SetEntityMaterialEffect(item.id, isFaded and FADED or NORMAL, effectArguments)
    nameplates.setShown(item, not isFaded)
end

-- The server will soon remove an item.
server.listen("Passes", function(event)
    local item, isFaded = entities.all[event.eid], false
    routines.start(function()
        while item and entities.all[event.eid] == item do
            isFaded = not isFaded
            setFaded(item, isFaded)
            routines.wait(BLINK_PAUSE)
        end
    end)
end)
