-- Who draws a bow keeps it on whom he means until the arrow flies.
local entities = require("entities")
local routines = require("routines")
local tables = require("tables")

-- Seconds from a skill's beginning until its first arrow flies; 0 without one.
local function drawing(own, skill)
    local row = tables.row("frame_action", own.model)
    local motion = row and row:GetActionCfg(tables.row("expression_skill", skill.id).actionName)
    local arrows = motion and motion.bullet
    return arrows and #arrows > 0 and arrows[0].time or 0
end

-- As the skill begins.
return function(skill, entity)
    local own = entities.getHero()
    local start, seconds = Engine.Time.ExactNow, drawing(own, skill)
    if seconds == 0 then return end
    routines.start(function()
        while Engine.Time.ExactNow - start < seconds do
            routines.wait()
            if own.state ~= entities.ATTACKING or entities.all[entity.id] ~= entity then return end
            Kestrun.KxLuaWrapper.FaceToPoint(own.id, entity.x, own.y, entity.z, false, 0)
        end
    end)
end
