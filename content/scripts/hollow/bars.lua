-- The bars that close the hollow's chamber while the hero fights there. Nobody gets past them.
local beings = require("beings")
local routines = require("routines")

local wrapper = Kestrun.KxLuaWrapper
-- Their keys in the file of the place: in the arch, and in the tunnel's mouth.
local KEYS = { "61", "62" }
local SINKS, SINKING = "disappear", 1.6

local bars = {}
local standing = {}

function bars.close()
    for at, key in ipairs(KEYS) do standing[at] = wrapper.CreateEntity(beings.DOODAD, key) end
end

function bars.open()
    local gone = standing
    standing = {}
    for _, id in ipairs(gone) do wrapper.PlayMotion(id, SINKS, "") end
    routines.start(function()
        routines.wait(SINKING)
        for _, id in ipairs(gone) do wrapper.RemoveEntity(id) end
    end)
end

return bars
