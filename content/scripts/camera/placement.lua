-- Where the camera has room between trees, rocks and ground, and sees the hero past the edge of a cliff.
local ground = require("ground")
local obstacles = require("camera.obstacles")

local CLEARANCE = 0.5 -- metres that it keeps above the ground

-- Where it would stand in a tree or a rock it comes nearer. But from too near only his face is seen: then it rather looks down a
-- little more steeply, or else a little from the side. Only where that doesn't help either it sees him from above.
local STEP = 0.6 -- metres from one try to the next
local CLOSE = 4.5 -- metres that are too near
local RISE = 8 -- degrees from one try to the next
local LITTLE = 20 -- degrees more that it looks down at most before it tries the sides
local SIDES = { 0, 15, -15, 30, -30 } -- degrees, first to the side on which it is already
local STEEPEST = 62 -- degrees that it looks down at most

-- A cliff behind him may hide him. Then it looks down past the edge.
local CLIFF = 1.5 -- metres that the ground below it is higher than he
local CHEST = 1 -- metres above his feet that are seen past the edge

local placement = {}

-- How high it is at least in a place.
function placement.getMinHeight(x, y, z) return (ground.getHeight(x, y, z) or y - CLEARANCE) + CLEARANCE end

-- How many degrees it has to look down to see him past the ground between them.
local function findEdge(view, distance, turn, tilt)
    local back, steepest = distance * math.cos(tilt), 0
    local x, z = math.sin(turn), math.cos(turn)
    if (ground.getHeight(view.x - x * back, view.y, view.z - z * back) or view.y) < view.y + CLIFF then return 0 end
    for away = 1, back do
        local height = ground.getHeight(view.x - x * away, view.y, view.z - z * away) or view.y
        steepest = math.max(steepest, math.atan(height + CLEARANCE - view.y - CHEST, away))
    end
    return math.min(math.deg(steepest), STEEPEST)
end

-- Which part of the way it can be away, and no nearer than so many metres.
local function findRoom(stand, nearest, distance, turn, tilt)
    for away = distance, nearest, -STEP do
        if not obstacles.contains(stand(away, turn, tilt)) then return away / distance end
    end
    return nearest / distance
end

-- How many degrees it has to look down at least to stay far enough from him, which part of the way it can be away then, and from how
-- many degrees beside that direction it looks. The camera says by "stand" where it would be.
function placement.findView(view, stand, nearest, distance, turn, tilt)
    local enough = math.min(CLOSE, distance) / distance
    local function rise(beside, more)
        local way = turn + math.rad(beside)
        local edge = math.rad(findEdge(view, distance, way, tilt))
        local least = math.max(tilt, edge)
        local most = math.min(least + math.rad(more), math.rad(STEEPEST))
        for steep = least, math.max(least, most), math.rad(RISE) do
            local room = findRoom(stand, nearest, distance, way, steep)
            if room >= enough then return math.deg(steep > least and steep or edge), room, beside end
        end
        return nil
    end
    for _, side in ipairs(SIDES) do
        local over, room, beside = rise(view.beside < 0 and -side or side, LITTLE)
        if over then return over, room, beside end
    end
    local over, room = rise(0, STEEPEST)
    if over then return over, room, 0 end
    local edge = findEdge(view, distance, turn, tilt)
    return edge, findRoom(stand, nearest, distance, turn, math.max(tilt, math.rad(edge))), 0
end

return placement
