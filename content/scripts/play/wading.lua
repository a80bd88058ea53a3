-- The shallow stream on the valley's ridge. Heroes who run through it splash, and can't sit down in it.
local entities = require("entities")
local effects = require("effects")
local place = require("place")
local routines = require("routines")

-- The middle of the stream from its spring to its waterfall (x, z), as in the valley's model, and half its width in
-- metres.
local STREAM = { { 22, -9.7 }, { 20.4, -10.5 }, { 18.2, -10.3 }, { 16.2, -11.2 }, { 14.8, -11.9 }, { 13.8, -12.2 }, { 12.4, -12.2 } }
local HALF_WIDTH = 0.75
-- Entities below this height in metres are below the ridge.
local MIN_HEIGHT = 2
-- The row of the effect, and the seconds from one step to the next.
local SPLASH_EFFECT, STEP_DURATION = 52, 0.3
local IS_PERSON = { [entities.HERO] = true, [entities.PLAYER] = true, [entities.DEPUTY] = true }

local wading = {}

function wading.isInWater(entity)
    if place.id ~= place.VALLEY or entity.y < MIN_HEIGHT then return false end
    for index = 1, #STREAM - 1 do
        local x, z = STREAM[index][1], STREAM[index][2]
        local lineX, lineZ = STREAM[index + 1][1] - x, STREAM[index + 1][2] - z
        -- The nearest point on this part of the stream, from 0 for its beginning to 1 for its end.
        local part = ((entity.x - x) * lineX + (entity.z - z) * lineZ) / (lineX ^ 2 + lineZ ^ 2)
        part = math.max(0, math.min(part, 1))
        if (entity.x - x - part * lineX) ^ 2 + (entity.z - z - part * lineZ) ^ 2 < HALF_WIDTH ^ 2 then return true end
    end
    return false
end

routines.start(function()
    while true do
        routines.wait(STEP_DURATION)
        for _, entity in pairs(entities.all) do
            if IS_PERSON[entity.kind] and entity.state == entities.RUNNING then
                entities.updatePosition(entity)
                if wading.isInWater(entity) then effects.play(SPLASH_EFFECT, entity.x, entity.y, entity.z) end
            end
        end
    end
end)

return wading
