-- Beasts tell their blows by red light on the ground. The client leaves out what the deeds of others look like while the picture is slow,
-- or the player doesn't want to see it. He needs these lights all the same. Where they shine already, they go on.
local entities = require("entities")
local data = require("data")
local routines = require("routines")

-- By the models of beasts: the effects, and how many seconds after the blow has begun each of them does.
local LIGHTS = { [21] = { { 27, 0 } }, [22] = { { 28, 0 }, { 29, 0.46 } } }
local ORIGIN = 0

-- Within a routine.
local function shine(beast, lights)
    local passed = 0
    for _, light in ipairs(lights) do
        -- What the beast did until now ends with the frame, and takes its lights with it.
        routines.wait(light[2] - passed)
        passed = light[2]
        if entities.all[beast.id] ~= beast or beast.state ~= entities.ATTACKING then return end
        Kestrun.KxLuaWrapper.AddEffectToEntity(beast.id, light[1], ORIGIN)
    end
end

data.listen(data.ENTITY, function(record)
    local entity = record.state == entities.ATTACKING and entities.all[record.id]
    local lights = entity and entity.kind == entities.MONSTER and LIGHTS[entity.model]
    if lights then routines.start(shine, entity, lights) end
end)
