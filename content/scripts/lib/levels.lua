-- How far defeated beasts bring a hero on: each by its own level, and who guards a place by a whole one of his. Every one of his takes
-- more than the last.
local tables = require("tables")

-- With how much each level begins.
local BEGINS = {}
for _, row in ipairs(tables.rows("level_attribute")) do BEGINS[row.level] = row.experience end

local levels = { MAX = 1 }
while BEGINS[levels.MAX + 1] do levels.MAX = levels.MAX + 1 end

function levels.getStart(level) return BEGINS[level] end

function levels.getLevel(experience)
    local level = 1
    while level < levels.MAX and experience >= BEGINS[level + 1] do level = level + 1 end
    return level
end

-- How much a level takes altogether; nothing for the last one.
function levels.getLength(level)
    if level >= levels.MAX then return 0 end
    return BEGINS[level + 1] - BEGINS[level]
end

-- Which part of the way to the next level he has behind him.
function levels.getProgress(experience)
    local level = levels.getLevel(experience)
    if level == levels.MAX then return 1 end
    return (experience - BEGINS[level]) / levels.getLength(level)
end

return levels
