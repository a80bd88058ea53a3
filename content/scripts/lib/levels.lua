-- How far defeated beasts bring a hero on: each by its own level. Every one of his takes more of that than the last.
local tables = require("tables")

-- With how much the second level begins, the third one, and so on.
local BOUNDS = tables.list("levels")

local levels = { LAST = #BOUNDS + 1 }

function levels.at(experience)
    local level = 1
    while level <= #BOUNDS and experience >= BOUNDS[level - 1] do level = level + 1 end
    return level
end

-- Which part of the way to the next level he has behind him.
function levels.part(experience)
    local level = levels.at(experience)
    if level > #BOUNDS then return 1 end
    local from = level > 1 and BOUNDS[level - 2] or 0
    return (experience - from) / (BOUNDS[level - 1] - from)
end

return levels
