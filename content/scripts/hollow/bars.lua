-- The bars that close both gates of the hollow during the fight.
local entities = require("entities")
local events = require("events")
local routines = require("routines")

local wrapper = Kestrun.KxLuaWrapper
-- The keys of the bars in the file of the place, for the northern gate and the southern one.
local KEYS = { "61", "62" }
-- The motion with which the bars sink into the ground, and its duration in seconds.
local SINK_MOTION, SINK_DURATION = "disappear", 1.6
-- Seconds in which the bars' shadows on the floor appear or disappear.
local SHADOW_DURATION = 0.4

local bars = {}
-- The entity IDs of the bars while they are closed.
local closedIds = {}

-- Fades the shadows on the floor from one strength to another. 0 is invisible, and 1 is normal.
local function fadeShadows(from, to)
    local floor = Engine.SceneObject.Find("map/hollow/floor"):GetComponent(Engine.MeshRenderer).SharedMaterial
    local start, part = Engine.Time.RealNow, 0
    routines.start(function()
        while part < 1 and not IsNull(floor) do
            part = math.min(1, (Engine.Time.RealNow - start) / SHADOW_DURATION)
            floor:Set("_Bars", from + (to - from) * part)
            routines.wait()
        end
    end)
end

function bars.close()
    for index, key in ipairs(KEYS) do closedIds[index] = wrapper.CreateEntity(entities.DOODAD, key) end
    fadeShadows(0, 1)
end

function bars.areClosed() return #closedIds > 0 end

-- Opens the bars if they are closed. In any case this removes the shadows: they can still be there if the hero has left
-- during a fight.
function bars.open()
    local opened = closedIds
    closedIds = {}
    fadeShadows(#opened > 0 and 1 or 0, 0)
    for _, id in ipairs(opened) do wrapper.PlayMotion(id, SINK_MOTION, "") end
    routines.start(function()
        routines.wait(SINK_DURATION)
        for _, id in ipairs(opened) do wrapper.RemoveEntity(id) end
    end)
end

events.listen(events.SCENE_CHANGE, function() closedIds = {} end)

return bars
