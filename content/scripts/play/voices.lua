-- How others sound. The client itself plays the sounds of blows, and of the hero's own motions.
local entities = require("entities")
local data = require("data")
local routines = require("routines")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
-- Metres from which one hears them.
local NEAR = 25
-- Besides skills: the cry of who was struck, and a giant's steps, two in so many seconds.
local MOTIONS, STRIDES = { [entities.RUNNING] = "run", [entities.STAGGERING] = "hit", [entities.SWAYING] = "hit" }, 1

local function isHeard(entity)
    local own = entities.getHero()
    return entity ~= nil and own ~= nil and entity ~= own and entities.getDistance(own, entity) < NEAR
end

-- The sounds of what somebody does; nil for none.
local function sounds(entity)
    local name, fighter = MOTIONS[entity.state], Kestrun.SceneHelper.GetEntityData(entity.id)
    if entity.state == entities.ATTACKING then
        local skill = tables.row("expression_skill", fighter.aoiSkillData.skillID)
        name = skill and skill.actionName
    end
    -- In another shape he sounds like that.
    local motions = name and tables.row("frame_action", fighter.outlook.curModel)
    local motion = motions and motions:GetActionCfg(name)
    return motion and motion.audios
end

-- Each at its moment, unless he does something else by then.
local function sound(entity, doing)
    local all = sounds(entity)
    for at = 0, all and #all - 1 or -1 do
        routines.start(function()
            routines.wait(all[at].time)
            if entity.doing == doing then wrapper.PlayAudio(entity.id, all[at].audioId) end
        end)
    end
end

data.listen(data.ENTITY, function(record)
    local entity = record.state and entities.all[record.id]
    if not entity then return end
    local doing = {}
    entity.doing = doing
    if not isHeard(entity) then return end
    if record.state ~= entities.RUNNING then
        sound(entity, doing)
    elseif entities.isGuardian(entity) then
        routines.start(function()
            while entity.doing == doing and entities.all[entity.id] == entity do
                sound(entity, doing)
                routines.wait(STRIDES)
            end
        end)
    end
end)
