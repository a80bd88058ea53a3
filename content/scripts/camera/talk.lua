-- How the camera sees the hero and somebody with whom he speaks: both, from near, and nobody's back.
local beings = require("beings")
local ways = require("ways")

local talk = {
    CLOSER = 0.35, -- part of the way that it comes nearer
    LOWER = 1.1, -- metres that it looks lower, or the window with the words would cover them
}
local BESIDE = 0.95 -- metres beside both that a narrow window shows, too

-- It turns by as few degrees as it can.
local TURNS = { 0, 20, -20, 40, -40, 60, -60, 80, -80, 100, -100, 120, -120, 140, -140 }
local APART = 24 -- degrees between its view and the hero's: with fewer one of the two would stand behind the other
local FACING = 75 -- and with more it would see the speaker's back
local FREE = { 2, 3.5, 5 } -- metres before the two where no stone or tree may stand
local SIDE = 1.1 -- metres beside that where none may, either

-- Whether it would see the place between two, from somewhere in that direction.
local function isFree(middle, yaw)
    local x, z = math.sin(math.rad(yaw)), math.cos(math.rad(yaw))
    for _, back in ipairs(FREE) do
        for side = -SIDE, SIDE, SIDE do
            local place = { x = middle.x - x * back + z * side, y = middle.y, z = middle.z - z * back - x * side }
            if not ways.areNear(ways.find(middle, place), place, SIDE / 2) then return false end
        end
    end
    return true
end

-- By how many degrees it turns from where it looks now to see both.
function talk.findTurn(yaw, hero, being)
    local middle = beings.before(hero, being, beings.distance(hero, being) / 2)
    local first
    for _, turn in ipairs(TURNS) do
        local between = math.abs(beings.beside(hero, being, yaw + turn))
        if between > APART and between < FACING then
            first = first or turn
            if isFree(middle, yaw + turn) then return turn end
        end
    end
    return first
end

-- From how far away both are seen.
function talk.findDistance(view, partner, turn)
    if view.meeting < 0.01 then return 0 end
    local eye, x, z = Engine.Camera.Main, partner.x - view.x, partner.z - view.z
    local across, along = x * math.cos(turn) - z * math.sin(turn), x * math.sin(turn) + z * math.cos(turn)
    return (math.abs(across) / 2 + BESIDE) / (math.tan(math.rad(eye.FieldOfView / 2)) * eye.Aspect) + math.abs(along) / 2
end

return talk
