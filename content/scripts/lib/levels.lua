-- Converts between a hero's experience and its level. Each level takes more experience than the last one. A defeated monster gives as
-- much experience as its own level, and a guardian gives as much as the hero's current level takes.
local tables = require("tables")

-- The experience with which each level begins.
local STARTS = {}
for _, row in ipairs(tables.rows("level_attribute")) do STARTS[row.level] = row.experience end

local levels = { MAX = 1 }
while STARTS[levels.MAX + 1] do levels.MAX = levels.MAX + 1 end

function levels.getStart(level) return STARTS[level] end

function levels.getLevel(experience)
    local level = 1
    while level < levels.MAX and experience >= STARTS[level + 1] do level = level + 1 end
    return level
end

-- Returns the experience from the start of a level to the next one, or 0 for the highest level.
function levels.getLength(level)
    if level >= levels.MAX then return 0 end
    return STARTS[level + 1] - STARTS[level]
end

-- Returns how near the next level is, from 0 to 1. For the highest level this is 1.
function levels.getProgress(experience)
    local level = levels.getLevel(experience)
    if level == levels.MAX then return 1 end
    return (experience - STARTS[level]) / levels.getLength(level)
end

return levels
