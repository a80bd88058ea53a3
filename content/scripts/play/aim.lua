-- Keeps a hero who draws a bow turned to the target until the arrow flies.
--
--     aim(skill, entity)    when the hero begins to use a skill against an entity
local entities = require("entities")
local routines = require("routines")
local tables = require("tables")

-- Returns the seconds from the beginning of a skill until its first arrow flies, or 0 if it has no arrows.
local function getDrawingTime(hero, skill)
    local row = tables.row("frame_action", hero.model)
    local motion = row and row:GetActionCfg(tables.row("expression_skill", skill.id).actionName)
    local arrows = motion and motion.bullet
    if not arrows or #arrows == 0 then return 0 end
    return arrows[0].time
end

return function(skill, entity)
    local hero = entities.getHero()
    local start, duration = Engine.Time.ExactNow, getDrawingTime(hero, skill)
    if duration == 0 then return end
    routines.start(function()
        while Engine.Time.ExactNow - start < duration do
            routines.wait()
            if hero.state ~= entities.ATTACKING or entities.all[entity.id] ~= entity then return end
            local isGradual, speed = false, 0
            Kestrun.KxLuaWrapper.FaceToPoint(hero.id, entity.x, hero.y, entity.z, isGradual, speed)
        end
    end)
end
