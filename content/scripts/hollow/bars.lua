-- The bars that close both rings of the hollow while the hero fights there. Nobody gets past them.
local entities = require("entities")
local events = require("events")
local routines = require("routines")

local wrapper = Kestrun.KxLuaWrapper
-- Their keys in the file of the place: in the northern ring, and in the southern one.
local KEYS = { "61", "62" }
local SINKS, SINKING = "disappear", 1.6

-- Seconds in which their shades come and go.
local SHADING = 0.4
local bars = {}
local standing = {}

-- On the floor.
local function shade(from, to)
    local floor = Engine.SceneObject.Find("map/hollow/floor"):GetComponent(Engine.MeshRenderer).SharedMaterial
    local start, part = Engine.Time.RealNow, 0
    routines.start(function()
        while part < 1 and not IsNull(floor) do
            part = math.min(1, (Engine.Time.RealNow - start) / SHADING)
            floor:Set("_Bars", from + (to - from) * part)
            routines.wait()
        end
    end)
end

function bars.close()
    for at, key in ipairs(KEYS) do standing[at] = wrapper.CreateEntity(entities.DOODAD, key) end
    shade(0, 1)
end

function bars.areClosed() return #standing > 0 end

-- Whoever left in the middle of a fight finds none when he comes back, but their shade is still there.
function bars.open()
    local gone = standing
    standing = {}
    shade(#gone > 0 and 1 or 0, 0)
    for _, id in ipairs(gone) do wrapper.PlayMotion(id, SINKS, "") end
    routines.start(function()
        routines.wait(SINKING)
        for _, id in ipairs(gone) do wrapper.RemoveEntity(id) end
    end)
end

events.listen(events.SCENE_CHANGE, function() standing = {} end)

return bars
