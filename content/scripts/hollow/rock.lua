-- The hollow's rock has only an inside, so that the camera looks in from everywhere: into the chamber, the tunnel, and the way up
-- to the evening. From one to the other it sees only through their openings.
local place = require("place")

local CHAMBER = { x = 0, z = -4, radius = 14.8 }
-- Where one sees through these, and what lies beyond: between which values of x, y and z.
local WAYS = {
    { { -2.3, 2.3 }, { -1, 4.6 }, { -4, 35.4 } },
    { { -6, 5 }, { -1, 9.5 }, { -60, -4 } },
    { { -30, 30 }, { -1, 30 }, { 9.5, 60 } },
    { { -30, 30 }, { -1, 30 }, { -80, -18 } },
}

local rock = {}

local function clamp(value, limits) return math.max(limits[1], math.min(value, limits[2])) end

-- From which part of a line on it is between two values, and up to which.
local function between(start, along, limits)
    if math.abs(along) < 0.0001 then
        if start < limits[1] or start > limits[2] then return 1, 0 end
        return -math.huge, math.huge
    end
    local a, b = (limits[1] - start) / along, (limits[2] - start) / along
    return math.min(a, b), math.max(a, b)
end

local function inWay(way, x, y, z, alongX, alongY, alongZ)
    local fromX, toX = between(x, alongX, way[1])
    local fromY, toY = between(y, alongY, way[2])
    local fromZ, toZ = between(z, alongZ, way[3])
    return math.max(fromX, fromY, fromZ), math.min(toX, toY, toZ)
end

local function inChamber(x, z, alongX, alongZ)
    x, z = x - CHAMBER.x, z - CHAMBER.z
    local long = math.max(alongX ^ 2 + alongZ ^ 2, 0.0001)
    local middle = -(x * alongX + z * alongZ) / long
    local half = middle ^ 2 - (x ^ 2 + z ^ 2 - CHAMBER.radius ^ 2) / long
    if half < 0 then return 1, 0 end
    return middle - math.sqrt(half), middle + math.sqrt(half)
end

-- Whoever leans against a wall there stands nearer to it than the camera may.
local function inside(x, z)
    for _, way in ipairs(WAYS) do
        local wayX, wayZ = clamp(x, way[1]), clamp(z, way[3])
        if math.abs(wayX - x) < 2 and math.abs(wayZ - z) < 2 then return wayX, wayZ end
    end
    return x, z
end

-- How far the camera can be away from a place that it sees, turned and tilted by so much.
function rock.reach(x, y, z, turn, tilt, distance)
    if place.id ~= place.HOLLOW or math.sqrt((x - CHAMBER.x) ^ 2 + (z - CHAMBER.z) ^ 2) < CHAMBER.radius then return distance end
    x, z = inside(x, z)
    local back = distance * math.cos(tilt)
    local alongX, alongY, alongZ = -math.sin(turn) * back, distance * math.sin(tilt), -math.cos(turn) * back
    local reached = 0
    -- From the tunnel through the chamber up to the evening.
    for _ = 1, 3 do
        local from, to = inChamber(x, z, alongX, alongZ)
        if from <= reached then reached = math.max(reached, to) end
        for _, way in ipairs(WAYS) do
            from, to = inWay(way, x, y, z, alongX, alongY, alongZ)
            if from <= reached then reached = math.max(reached, to) end
        end
    end
    return distance * math.min(reached, 1)
end

return rock
