-- Where the camera has room between trees, rocks and ground, and sees the hero past the edge of a cliff.
local ground = require("ground")
local thicket = require("camera.thicket")

local CLEARANCE = 0.5 -- metres that it keeps above the ground

-- Where it would stand in a tree or a rock it comes nearer. But from too near only his face is seen: then it rather looks down more
-- steeply.
local STEP = 0.6 -- metres from one try to the next
local CLOSE = 4.5 -- metres that are too near
local RISE = 8 -- degrees from one try to the next
local STEEPEST = 62 -- degrees that it looks down at most

-- A cliff behind him may hide him. Then it looks down past the edge.
local CLIFF = 1.5 -- metres that the ground below it is higher than he
local CHEST = 1 -- metres above his feet that are seen past the edge

local land = {}

-- How high it is at least in a place.
function land.findLowest(x, y, z) return (ground.height(x, y, z) or y - CLEARANCE) + CLEARANCE end

-- How many degrees it has to look down to see him past the ground between them.
function land.findEdge(view, distance, turn, tilt)
    local back, steepest = distance * math.cos(tilt), 0
    local x, z = math.sin(turn), math.cos(turn)
    if (ground.height(view.x - x * back, view.y, view.z - z * back) or view.y) < view.y + CLIFF then return 0 end
    for away = 1, back do
        local height = ground.height(view.x - x * away, view.y, view.z - z * away) or view.y
        steepest = math.max(steepest, math.atan(height + CLEARANCE - view.y - CHEST, away))
    end
    return math.min(math.deg(steepest), STEEPEST)
end

-- Which part of the way it can be away, and no nearer than so many metres.
local function findRoom(stand, nearest, distance, turn, tilt)
    for away = distance, nearest, -STEP do
        if not thicket.holds(stand(away, turn, tilt)) then return away / distance end
    end
    return nearest / distance
end

-- How steeply it looks down to stay far enough from him, and which part of the way it can be away then. The camera says by "stand"
-- where it would be.
function land.findPlace(stand, nearest, distance, turn, tilt)
    local enough = math.min(CLOSE, distance) / distance
    for steep = tilt, math.rad(STEEPEST), math.rad(RISE) do
        local room = findRoom(stand, nearest, distance, turn, steep)
        if room >= enough then return steep, room end
    end
    return tilt, findRoom(stand, nearest, distance, turn, tilt)
end

return land
