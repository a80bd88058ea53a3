-- The far kites over the valley sway in the wind, also behind the window with the player's heroes.
local routines = require("routines")

local KITES = { "map/backdrop/kite", "map/backdrop/kite.001" }
-- Metres to each side and up, degrees by which they lean, and seconds for a swing of the first one; the next ones take longer.
local ASIDE, UP, LEAN, SWING, LONGER = 2.4, 1.2, 8, 8, 1.7
-- Seconds until it looks for those of another place.
local PAUSE = 1

local function find()
    local found = {}
    for number, path in ipairs(KITES) do
        local kite = Engine.SceneObject.Find(path)
        if not kite then return end
        local place = kite.Transform
        found[number] = { kite = kite, place = place, at = place.LocalPosition, turn = place.LocalEulerAngles.Y }
    end
    return found
end

local function sway(kite, seconds)
    local phase = 2 * math.pi * Engine.Time.RealNow / seconds
    local aside = math.sin(phase)
    kite.place.LocalPosition = kite.at + Engine.Vector3(ASIDE * aside, UP * math.sin(phase * 1.4), 0)
    kite.place.LocalEulerAngles = Engine.Vector3(0, kite.turn, LEAN * math.cos(phase))
end

routines.start(function()
    while true do
        local kites = find()
        while kites and not IsNull(kites[1].kite) do
            for number, kite in ipairs(kites) do sway(kite, SWING + LONGER * (number - 1)) end
            routines.wait()
        end
        routines.wait(PAUSE)
    end
end)
