-- Reads the skills of entities from the tables. A skill has these fields:
--   id, name
--   icon            the name of its icon. Only skills of heroes have one
--   cooldown        the seconds until it can be used again
--   range           its range in metres
--   firstId         the ID of the first skill in its chain. If there is no chain, this is its own ID
--   attackDistance  an entity that scripts control attacks if it is at least this near. The unit is a metre
--   stopDistance    such an entity walks to this distance from its target, so that they don't stand in each other
local tables = require("tables")

-- Both are fractions of a skill's range.
local ATTACK_FRACTION, STOP_FRACTION = tables.parameter("skillNear"), tables.parameter("skillClose")

local skills = {}
-- The skills that were read already, by their IDs, and those of heroes, by calling.
local skillsById, skillsByCalling = {}, {}

function skills.get(id)
    if not skillsById[id] then
        local row = tables.row("expression_skill", id)
        local range = row.triggerDistance[1]
        skillsById[id] = {
            id = id,
            name = row.skillName,
            icon = row.icon,
            cooldown = row.skillCD,
            range = range,
            firstId = row.headInputSkill > 0 and row.headInputSkill or id,
            attackDistance = range * ATTACK_FRACTION,
            stopDistance = range * STOP_FRACTION,
        }
    end
    return skillsById[id]
end

-- Returns the skills of heroes with a calling. The index is the number of the key for a skill.
function skills.getHeroSkills(calling)
    if not skillsByCalling[calling] then
        local row = tables.row("player", calling)
        local all = { skills.get(row.normalSkillId) }
        for index = 0, #row.keyboardSkillIds - 1 do all[index + 2] = skills.get(row.keyboardSkillIds[index]) end
        skillsByCalling[calling] = all
    end
    return skillsByCalling[calling]
end

return skills
