-- Online the scripts lead the fight in the hollow, and the server says what it is worth. For that it hears which skills have met the
-- Old Cairn, that it has fallen, and when the player has seen that, or that it has beaten the hero. His friends read of both.
local entities = require("entities")
local events = require("events")
local place = require("place")
local server = require("server")

-- By those who use them, the number of the last use that it has heard of: some strike more than once.
local told = {}

local function hear(hitter, target)
    local own = place.findGuardian()
    local data = own and target == own.id and entities.all[hitter] and Kestrun.SceneHelper.GetEntityData(hitter)
    if not data or told[hitter] == data.aoiSkillData.seed then return end
    told[hitter] = data.aoiSkillData.seed
    server.request("strikeGuardian", { skill = data.aoiSkillData.skillID, striker = entities.all[hitter].kind })
end

if Kestrun.GlobalConstant.IS_NETWORK then
    events.listen(events.DAMAGE, hear)
    events.listen(events.SCENE_CHANGE, function() told = {} end)
    events.listen(events.VICTORY, function() server.request("defeatGuardian") end)
    events.listen(events.VICTORY_SHOWN, function() server.request("seeGuardianFall") end)
    events.listen(events.ENTITY_DEFEATED, function(id)
        if id == entities.heroId and place.findGuardian() then server.request("loseToGuardian") end
    end)
end
