-- How far the camera can go away from the hero and stay within the hollow's rock. The air there is five rooms in a row: each lies
-- before some planes, and reaches a little into the next one.
local events = require("events")
local place = require("place")

-- The camera keeps so many metres before each wall; then all of that is there.
local MARGIN = 0.7
-- Between which values of z the ways through the walls lie, and the rooms beside them.
local THROUGH = { { -22.8, -17.5, "_Arch" }, { 10.1, 15.5, "_Mouth" } }
local BETWEEN = { way = { -50, -22.6 }, chamber = { -17.7, 10.3 }, hall = { 15.3, 50 } }
local HAIR = 0.01

local air = {}
local rooms

-- All that lies so many metres and more from the origin, in a direction.
local function plane(x, y, z, start) return { x, y, z, start } end

local function findRooms()
    local rock = Engine.SceneObject.Find("map/hollow").Transform
    rooms = {}
    for name, ends in pairs(BETWEEN) do rooms[name] = { plane(0, 0, 1, ends[1]), plane(0, 0, -1, -ends[2]) } end
    for at = 0, rock.ChildCount - 1 do
        local wall = rock:GetChild(at)
        -- What hangs from the chamber's vault has no number, and goes where the camera looks down.
        local room = rooms[wall.SceneObject.Name:match("^(%a+) .*%d$") or wall.SceneObject.Name:match("^(%a+) end$")]
        if room then
            local from, to = wall.Position, wall.Forward
            table.insert(room, plane(to.X, to.Y, to.Z, to.X * from.X + to.Y * from.Y + to.Z * from.Z + MARGIN))
        end
    end
    local openings = rock:Find("floor").SceneObject:GetComponent(Engine.MeshRenderer).SharedMaterial
    for _, through in ipairs(THROUGH) do
        local size = openings:GetVector(through[3])
        local wide = MARGIN - size.Y
        rooms[through[3]] = { plane(0, 0, 1, through[1]), plane(0, 0, -1, -through[2]), plane(1, 0, 0, wide), plane(-1, 0, 0, wide),
            plane(0, -1, 0, MARGIN - size.Z - size.Y) }
    end
end

local function findBefore(side, x, y, z) return side[1] * x + side[2] * y + side[3] * z - side[4] end

-- The room in which a place lies, or the one that it's nearest to; then how far it is within it.
local function findRoom(x, y, z, last)
    local found, most = nil, -math.huge
    for _, room in pairs(rooms) do
        local inside = math.huge
        for _, side in ipairs(room) do inside = math.min(inside, findBefore(side, x, y, z)) end
        if room ~= last and inside > most then found, most = room, inside end
    end
    return found, most
end

-- Which part of the way from one place to another lies within them.
function air.find(x, y, z, toX, toY, toZ)
    if place.id ~= place.HOLLOW then return 1 end
    if not rooms then findRooms() end
    local room, part = findRoom(x, y, z), 0
    while true do
        local stop = 1
        for _, side in ipairs(room) do
            local from, to = findBefore(side, x, y, z), findBefore(side, toX, toY, toZ)
            -- Who stands nearer to a wall himself is seen along it.
            local near = from < 0 and MARGIN or 0
            if to < -near and to < from then stop = math.min(stop, math.max(0, (from + near) / (from - to))) end
        end
        if stop == 1 or stop <= part then return math.max(part, stop) end
        part = stop
        local next, inside = findRoom(x + (toX - x) * part, y + (toY - y) * part, z + (toZ - z) * part, room)
        if inside < HAIR then return part end
        room = next
    end
end

events.listen(events.SCENE_CHANGE, function() rooms = nil end)

return air
