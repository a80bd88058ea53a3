-- Shows the red light on the ground that warns of a monster's attack. The client doesn't play the effects of other
-- entities if the graphics are reduced, or if the player has turned them off. But the player always needs these ones.
-- If the client already plays an effect, it isn't played twice.
local entities = require("entities")
local data = require("data")
local effects = require("effects")
local routines = require("routines")

-- The effects of each monster by its model: the row of the effect, and the seconds from the beginning of the attack.
local WARNINGS = { [21] = { { 27, 0 } }, [22] = { { 28, 0 }, { 29, 0.46 } } }

-- A routine that plays the effects of an attack.
local function showWarnings(monster, warnings)
    local elapsed = 0
    for _, warning in ipairs(warnings) do
        local effect, time = warning[1], warning[2]
        -- This waits for a frame even if the effect is due immediately. The client ends the effects of the monster's
        -- previous state in this frame.
        routines.wait(time - elapsed)
        elapsed = time
        if entities.all[monster.id] ~= monster or monster.state ~= entities.ATTACKING then return end
        effects.playOn(monster.id, effect)
    end
end

data.listen(data.ENTITY, function(record)
    local entity = record.state == entities.ATTACKING and entities.all[record.id]
    if not entity or entity.kind ~= entities.MONSTER then return end
    local warnings = WARNINGS[entity.model]
    if warnings then routines.start(showWarnings, entity, warnings) end
end)
