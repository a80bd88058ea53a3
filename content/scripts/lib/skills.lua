-- What somebody can do, as the tables say it: each skill with its "id", the seconds that it "rests" after its use, and its
-- "reach" in metres. Those of heroes have an "icon".
local tables = require("tables")

local ICONS = {
    [101] = "lunge", [102] = "turn", [103] = "dive", [104] = "kite",
    [201] = "arrow", [202] = "rune", [203] = "dive", [204] = "kite",
    [311] = "ram",
}

local skills = {}
local known = {}

function skills.get(id)
    if not known[id] then
        local row = tables.row("expression_skill", id)
        known[id] = { id = id, icon = ICONS[id], rests = row.skillCD, reach = row.triggerDistance[1] }
    end
    return known[id]
end

-- That of a key, for heroes of a calling; nil when they have none there.
function skills.ofHero(calling, key)
    local row = tables.row("player", calling)
    if key == 1 then return skills.get(row.normalSkillId) end
    local others = row.keyboardSkillIds
    return key - 2 < #others and skills.get(others[key - 2]) or nil
end

return skills
