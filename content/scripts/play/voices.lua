-- The sounds of other entities: their skills, their cries when they are hit, and the steps of those who run. The client
-- itself plays the sounds of hits and of the hero.
local entities = require("entities")
local data = require("data")
local routines = require("routines")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
-- Metres from the hero.
local MAX_DISTANCE = 25
-- The motions whose sounds are played in each state. For skills it depends on the skill.
local MOTIONS = { [entities.RUNNING] = "run", [entities.STAGGERING] = "hit", [entities.SWAYING] = "hit" }
-- Seconds after which the sounds of a running guardian are repeated: two steps.
local STEPS_DURATION = 1

local function isAudible(entity)
    local hero = entities.getHero()
    return hero ~= nil and entity ~= hero and entities.getDistance(hero, entity) < MAX_DISTANCE
end

-- Returns the sounds of what an entity is doing, or nil. Each one has a "time" and an "audioId".
local function findSounds(entity)
    local name, fighter = MOTIONS[entity.state], Kestrun.SceneHelper.GetEntityData(entity.id)
    if entity.state == entities.ATTACKING then
        local skill = tables.row("expression_skill", fighter.aoiSkillData.skillID)
        name = skill and skill.actionName
    end
    if not name then return nil end
    -- A transformed entity sounds like its current model.
    local motions = tables.row("frame_action", fighter.outlook.curModel)
    local motion = motions and motions:GetActionCfg(name)
    return motion and motion.audios
end

-- Plays the sounds of an activity, each at its time, until the entity does something else. "activity" is a new table
-- for each change of the state.
local function playSounds(entity, activity)
    local found = findSounds(entity)
    if not found then return end
    for index = 0, #found - 1 do
        routines.start(function()
            routines.wait(found[index].time)
            if entity.activity == activity then wrapper.PlayAudio(entity.id, found[index].audioId) end
        end)
    end
end

data.listen(data.ENTITY, function(record)
    local entity = record.state and entities.all[record.id]
    if not entity then return end
    local activity = {}
    entity.activity = activity
    if not isAudible(entity) then return end

    if record.state ~= entities.RUNNING then
        playSounds(entity, activity)
    elseif entities.isGuardian(entity) then
        routines.start(function()
            while entity.activity == activity and entities.all[entity.id] == entity do
                playSounds(entity, activity)
                routines.wait(STEPS_DURATION)
            end
        end)
    end
end)
