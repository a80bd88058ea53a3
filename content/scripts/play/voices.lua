-- How others sound. The client itself plays the sounds of blows, and of the hero's own motions.
local beings = require("beings")
local data = require("data")
local routines = require("routines")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
-- Metres from which one hears them.
local NEAR = 25
-- Besides skills: the cry of who was struck, and a giant's steps, two in so many seconds.
local MOTIONS, STRIDES = { [beings.RUNS] = "run", [beings.STAGGERS] = "hit", [beings.SWAYS] = "hit" }, 1

local function isHeard(being)
    local own = beings.hero()
    return being ~= nil and own ~= nil and being ~= own and beings.distance(own, being) < NEAR
end

-- The sounds of what somebody does; nil for none.
local function sounds(being)
    local name, fighter = MOTIONS[being.state], Kestrun.SceneHelper.GetEntityData(being.id)
    if being.state == beings.STRIKES then
        local skill = tables.row("expression_skill", fighter.aoiSkillData.skillID)
        name = skill and skill.actionName
    end
    -- In another shape he sounds like that.
    local motions = name and tables.row("frame_action", fighter.outlook.curModel)
    local motion = motions and motions:GetActionCfg(name)
    return motion and motion.audios
end

-- Each at its moment, unless he does something else by then.
local function sound(being, doing)
    local all = sounds(being)
    for at = 0, all and #all - 1 or -1 do
        routines.start(function()
            routines.wait(all[at].time)
            if being.doing == doing then wrapper.PlayAudio(being.id, all[at].audioId) end
        end)
    end
end

data.listen(data.ENTITY, function(record)
    local being = record.state and beings.all[record.id]
    if not being then return end
    local doing = {}
    being.doing = doing
    if not isHeard(being) then return end
    if record.state ~= beings.RUNS then
        sound(being, doing)
    elseif beings.isGuardian(being) then
        routines.start(function()
            while being.doing == doing and beings.all[being.id] == being do
                sound(being, doing)
                routines.wait(STRIDES)
            end
        end)
    end
end)
