-- How far defeated beasts bring a hero on: each by its own level, and who guards a place by a whole one of his. Every one of his takes
-- more than the last.
local tables = require("tables")

-- With how much the second level begins, the third one, and so on.
local BOUNDS = tables.list("levels")

local levels = { LAST = #BOUNDS + 1 }

function levels.at(experience)
    local level = 1
    while level <= #BOUNDS and experience >= BOUNDS[level - 1] do level = level + 1 end
    return level
end

-- How much a level takes altogether; nothing for the last one.
function levels.length(level)
    if level > #BOUNDS then return 0 end
    return BOUNDS[level - 1] - (level > 1 and BOUNDS[level - 2] or 0)
end

-- Which part of the way to the next level he has behind him.
function levels.part(experience)
    local level = levels.at(experience)
    if level > #BOUNDS then return 1 end
    return 1 - (BOUNDS[level - 1] - experience) / levels.length(level)
end

return levels
