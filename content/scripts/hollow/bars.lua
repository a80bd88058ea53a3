-- The bars that close the hollow's chamber while the hero fights there. Nobody gets past them.
local beings = require("beings")
local events = require("events")
local routines = require("routines")

local wrapper = Kestrun.KxLuaWrapper
-- Their keys in the file of the place: in the arch, and in the opening to the hall.
local KEYS = { "61", "62" }
local SINKS, SINKING = "disappear", 1.6

-- Seconds in which their shades come and go.
local SHADING = 0.4
-- Who shows each material that knows of them.
local LOOKS = { "hollow/floor", "hollow/stone0", "fading/stone0", "hollow/sign0", "hollow/halo0" }

local bars = {}
local standing = {}

-- On the floor and all other rock, which share a material, on the stones, and for their signs and the light around these.
local function shade(from, to)
    local materials = {}
    for at, name in ipairs(LOOKS) do
        materials[at] = Engine.SceneObject.Find("map/" .. name):GetComponent(Engine.MeshRenderer).SharedMaterial
    end
    local start, part = Engine.Time.RealNow, 0
    routines.start(function()
        while part < 1 do
            part = math.min(1, (Engine.Time.RealNow - start) / SHADING)
            if IsNull(materials[1]) then return end
            for _, material in ipairs(materials) do material:Set("_Bars", from + (to - from) * part) end
            routines.wait()
        end
    end)
end

function bars.close()
    for at, key in ipairs(KEYS) do standing[at] = wrapper.CreateEntity(beings.DOODAD, key) end
    shade(0, 1)
end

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
