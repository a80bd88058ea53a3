-- What somebody can do, as the tables say it: each skill with its "id", its "name", the seconds that it "rests" after its
-- use, its "reach" in metres, and the "first" one of its chain. Those of heroes have an "icon". Who is led by scripts strikes from
-- "near", and stops at "close", so that bodies keep apart.
local tables = require("tables")

local NEAR, CLOSE = tables.parameter("skillNear"), tables.parameter("skillClose")

local skills = {}
local known, ofCallings = {}, {}

function skills.get(id)
    if not known[id] then
        local row = tables.row("expression_skill", id)
        local first = row.headInputSkill > 0 and row.headInputSkill or id
        local reach = row.triggerDistance[1]
        known[id] = {
            id = id, name = row.skillName, icon = row.icon, rests = row.skillCD, first = first,
            reach = reach, near = reach * NEAR, close = reach * CLOSE,
        }
    end
    return known[id]
end

-- Those of a calling's heroes, by their keys.
function skills.getHeroSkills(calling)
    if not ofCallings[calling] then
        local row = tables.row("player", calling)
        local all = { skills.get(row.normalSkillId) }
        for at = 0, #row.keyboardSkillIds - 1 do all[at + 2] = skills.get(row.keyboardSkillIds[at]) end
        ofCallings[calling] = all
    end
    return ofCallings[calling]
end

return skills
