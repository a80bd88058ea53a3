-- Moves the distant kites over the valley in the wind, also behind the window in which the player chooses a hero.
local routines = require("routines")

local KITES = { "map/backdrop/kite", "map/backdrop/kite.001" }
-- How far a kite moves to each side and up, in metres.
local SIDE, UP = 2.4, 1.2
-- By how many degrees it tilts.
local TILT = 8
-- Seconds for one swing of the first kite, and by how much a swing of each other kite takes longer than that of the one
-- before it.
local SWING, SWING_DIFFERENCE = 8, 1.7
-- Seconds from one search for kites to the next.
local SEARCH_PAUSE = 1

-- Returns the kites of the current scene, or nil if it has none.
local function findKites()
    local found = {}
    for number, path in ipairs(KITES) do
        local object = Engine.SceneObject.Find(path)
        if not object then return nil end
        local transform = object.Transform
        found[number] = {
            object = object, transform = transform, position = transform.LocalPosition, yaw = transform.LocalEulerAngles.Y,
        }
    end
    return found
end

local function move(kite, swing)
    local phase = 2 * math.pi * Engine.Time.RealNow / swing
    kite.transform.LocalPosition = kite.position + Engine.Vector3(SIDE * math.sin(phase), UP * math.sin(phase * 1.4), 0)
    kite.transform.LocalEulerAngles = Engine.Vector3(0, kite.yaw, TILT * math.cos(phase))
end

routines.start(function()
    while true do
        local kites = findKites()
        while kites and not IsNull(kites[1].object) do
            for number, kite in ipairs(kites) do move(kite, SWING + SWING_DIFFERENCE * (number - 1)) end
            routines.wait()
        end
        routines.wait(SEARCH_PAUSE)
    end
end)
