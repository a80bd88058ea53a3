-- How the camera sees the hero and somebody with whom he speaks: both faces, from near.
local entities = require("entities")
local riding = require("play.riding")
local spacing = require("spacing")
local paths = require("paths")

local talk = {
    CLOSER = 0.35, -- part of the way that it comes nearer
}
local FEET = 0.36 -- part of half the picture by which they stand below its middle, above the window with the words
local BESIDE = 0.95 -- metres beside both that a narrow window shows, too

-- It turns by as few degrees as it can.
local TURNS = { 0, 20, -20, 40, -40, 60, -60, 80, -80, 100, -100, 120, -120 }
-- Degrees between the hero's view and its own, from either side: people stand turned a little to their left, so both faces are seen.
local LEAST, MOST = 86, 108
local FREE = { 2, 3.5, 5 } -- metres before the two where no stone or tree may stand
local SIDE = 1.1 -- metres beside that where none may, either

local BEFORE = 7 -- metres before one of the two within which others can hide him
local WIDE = 0.8 -- metres beside that line within which they do
local PATIENCE = 2 -- seconds from one turn to the next

-- When it has turned for others last.
local turned = 0

-- Whether others stand before one of the two, seen in a direction.
local function isHidden(hero, entity, yaw)
    local x, z = math.sin(math.rad(yaw)), math.cos(math.rad(yaw))
    for _, other in pairs(entities.all) do
        if other ~= hero and other ~= entity and spacing.BODIES[other.kind] then
            local wide = riding.isRiding(other) and riding.WIDTH - WIDE or WIDE
            for _, seen in ipairs({ hero, entity }) do
                local offX, offZ = seen.x - other.x, seen.z - other.z
                local before = offX * x + offZ * z
                if before > 0 and before < BEFORE and math.abs(offX * z - offZ * x) < wide then return true end
            end
        end
    end
    return false
end

-- Whether it would see the place between two, from somewhere in that direction.
local function isFree(middle, yaw)
    local x, z = math.sin(math.rad(yaw)), math.cos(math.rad(yaw))
    for _, back in ipairs(FREE) do
        for side = -SIDE, SIDE, SIDE do
            local place = { x = middle.x - x * back + z * side, y = middle.y, z = middle.z - z * back - x * side }
            if not paths.isWithinReach(paths.findEnd(middle, place), place, SIDE / 2) then return false end
        end
    end
    return true
end

-- By how many degrees it turns from where it looks now to see both. Friends who hide them are worse than trees, which fade.
function talk.findTurn(yaw, hero, entity)
    local middle = entities.getPointBefore(hero, entity, entities.getDistance(hero, entity) / 2)
    local best, most = nil, -1
    for _, turn in ipairs(TURNS) do
        local between = entities.getAngle(hero, entity, yaw + turn) % 180
        if between > LEAST and between < MOST then
            local worth = (isHidden(hero, entity, yaw + turn) and 0 or 2) + (isFree(middle, yaw + turn) and 1 or 0)
            if worth > most then best, most = turn, worth end
            if most == 3 then break end
        end
    end
    return best
end

-- Each frame, with the turn that it has: somebody may have come to stand before them.
function talk.keepTurn(yaw, hero, entity, turn)
    local now = Engine.Time.RealNow
    if now < turned + PATIENCE or not isHidden(hero, entity, yaw + turn) then return turn end
    turned = now
    return talk.findTurn(yaw, hero, entity)
end

-- How many metres above their feet it looks from so far away.
function talk.findHeight(distance) return FEET * math.tan(math.rad(Engine.Camera.Main.FieldOfView / 2)) * distance end

-- From how far away both are seen.
function talk.findDistance(view, partner, turn)
    if view.meeting < 0.01 then return 0 end
    local eye, x, z = Engine.Camera.Main, partner.x - view.x, partner.z - view.z
    local across, along = x * math.cos(turn) - z * math.sin(turn), x * math.sin(turn) + z * math.cos(turn)
    return (math.abs(across) / 2 + BESIDE) / (math.tan(math.rad(eye.FieldOfView / 2)) * eye.Aspect) + math.abs(along) / 2
end

return talk
