-- Reports the fight in the hollow to the server. Online, too, scripts control this fight, but the server decides about
-- rewards, and tells the player's friends. It must know which skills have hit the Old Cairn, who has won, and when the
-- player has seen how the Cairn falls.
local entities = require("entities")
local events = require("events")
local place = require("place")
local server = require("server")

-- The number of the last reported use of a skill, by the attacker's ID. Some skills hit several times.
local reportedUses = {}

local function reportHit(attackerId, targetId)
    local guardian, attacker = place.findGuardian(), entities.all[attackerId]
    if not guardian or targetId ~= guardian.id or not attacker then return end
    local attackerData = Kestrun.SceneHelper.GetEntityData(attackerId)
    if not attackerData then return end
    local use = attackerData.aoiSkillData
    if reportedUses[attackerId] == use.seed then return end
    reportedUses[attackerId] = use.seed
    server.request("strikeGuardian", { skill = use.skillID, striker = attacker.kind })
end

if Kestrun.GlobalConstant.IS_NETWORK then
    events.listen(events.DAMAGE, reportHit)
    events.listen(events.SCENE_CHANGE, function() reportedUses = {} end)
    events.listen(events.VICTORY, function() server.request("defeatGuardian") end)
    events.listen(events.VICTORY_SHOWN, function() server.request("seeGuardianFall") end)
    events.listen(events.ENTITY_DEFEATED, function(id)
        if id == entities.heroId and place.findGuardian() then server.request("loseToGuardian") end
    end)
end
