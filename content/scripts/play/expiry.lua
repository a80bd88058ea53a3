-- What lies there and will be gone in a moment blinks until then.
local entities = require("entities")
local nameplates = require("play.nameplates")
local routines = require("routines")
local server = require("server")

-- Seconds in which it comes or goes, and how it looks: as it is, and faint.
local BLINK, PLAIN, FAINT = 0.35, 0, 8

local function show(thing, isFaint)
    Kestrun.KxLuaWrapper.SetEntityMaterialEffect(thing.id, isFaint and FAINT or PLAIN, { isFaint })
    nameplates.setShown(thing, not isFaint)
end

server.listen("Passes", function(told)
    local thing, isFaint = entities.all[told.eid], false
    routines.start(function()
        while thing and entities.all[told.eid] == thing do
            isFaint = not isFaint
            show(thing, isFaint)
            routines.wait(BLINK)
        end
    end)
end)
