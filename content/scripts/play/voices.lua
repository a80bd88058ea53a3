-- How others sound. The client itself plays the sounds of the hero's own motions, and those of blows only where it decides them.
local beings = require("beings")
local data = require("data")
local events = require("events")
local routines = require("routines")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
-- Metres from which one hears them.
local NEAR = 25
-- The sound of a blow, and what is told besides blows, by the client's numbers: somebody dodged it, or got life back.
local THUD = 6
local QUIET = { [4] = true, [6] = true }

local function isHeard(being)
    local own = beings.hero()
    return being ~= nil and own ~= nil and being ~= own and beings.distance(own, being) < NEAR
end

-- Those of the motion by which somebody strikes, or staggers; nil for none.
local function sounds(being)
    local name = "hit"
    if being.state == beings.STRIKES then
        local skill = tables.row("expression_skill", Kestrun.SceneHelper.GetEntityData(being.id).aoiSkillData.skillID)
        name = skill and skill.actionName
    end
    local motions = name and tables.row("frame_action", being.model)
    local motion = motions and motions:GetActionCfg(name)
    return motion and motion.audios
end

data.listen(data.ENTITY, function(record)
    local state = record.state
    local being = (state == beings.STRIKES or state == beings.STAGGERS) and beings.all[record.id]
    if not being or not isHeard(being) then return end
    local all = sounds(being)
    for at = 0, all and #all - 1 or -1 do
        routines.start(function()
            routines.wait(all[at].time)
            if being.state == state then wrapper.PlayAudio(being.id, all[at].audioId) end
        end)
    end
end)

events.listen(events.DAMAGE, function(_, id, _, what)
    local being = beings.all[id]
    if QUIET[what] or not being or Kestrun.SceneHelper.GetEntityData(id):IsSingleMode() then return end
    if being == beings.hero() or isHeard(being) then wrapper.PlayAudio(id, THUD) end
end)
