-- The stream on the valley's ridge is shallow: whoever runs through it splashes, and nobody sits down in it.
local entities = require("entities")
local effects = require("effects")
local place = require("place")
local routines = require("routines")

-- Its middle, from where it wells up to where it falls, as the valley's art has it, and how far from there it is wet, in metres.
local STREAM = { { 22, -9.7 }, { 20.4, -10.5 }, { 18.2, -10.3 }, { 16.2, -11.2 }, { 14.8, -11.9 }, { 13.8, -12.2 }, { 12.4, -12.2 } }
local WIDE = 0.75
-- Metres: what lies lower is below the ridge.
local LOWEST = 2
-- The effect, and seconds from one step to the next.
local SPLASH, STEP = 52, 0.3
local PEOPLE = { [entities.HERO] = true, [entities.PLAYER] = true, [entities.DEPUTY] = true }

local wading = {}

-- Whether somebody stands in the water.
function wading.isInWater(entity)
    if place.id ~= place.VALLEY or entity.y < LOWEST then return false end
    for corner = 1, #STREAM - 1 do
        local x, z, to = STREAM[corner][1], STREAM[corner][2], STREAM[corner + 1]
        local wayX, wayZ = to[1] - x, to[2] - z
        local part = ((entity.x - x) * wayX + (entity.z - z) * wayZ) / (wayX ^ 2 + wayZ ^ 2)
        part = math.max(0, math.min(part, 1))
        if (entity.x - x - part * wayX) ^ 2 + (entity.z - z - part * wayZ) ^ 2 < WIDE ^ 2 then return true end
    end
    return false
end

routines.start(function()
    while true do
        routines.wait(STEP)
        for _, entity in pairs(entities.all) do
            if PEOPLE[entity.kind] and entity.state == entities.RUNNING then
                entities.updatePosition(entity)
                if wading.isInWater(entity) then effects.play(SPLASH, entity.x, entity.y, entity.z) end
            end
        end
    end
end)

return wading
