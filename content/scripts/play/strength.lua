-- Whose blows are heavier than a beginner's. Where the client decides what they cost, it knows nothing of that: the rest is taken
-- here, and the number that flies has it too.
local entities = require("entities")
local events = require("events")
local place = require("place")
local tables = require("tables")

local BEGINNER = 1

local strength = {}

-- The hero's, by his level and what he wears. What blessings do to it doesn't count, as on the server.
function strength.getAttack() return Kestrun.SceneHelper.GetHeroData().coreProp:GetFloatProp("atk", false) end

-- What a blow costs on top of what the client has told.
function strength.getExtraDamage(hitter, target, amount)
    local own = entities.getHero()
    if not own or hitter ~= own.id or target == own.id or amount <= 0 or not place.isClientControlled() then return 0 end
    return math.floor(amount * (strength.getAttack() / tables.row("level_attribute", BEGINNER).base_atk - 1))
end

events.listen(events.DAMAGE, function(hitter, target, amount)
    local extra = strength.getExtraDamage(hitter, target, amount)
    if extra == 0 then return end
    -- The scripts hear of its life only with the next frame.
    local life = Kestrun.SceneHelper.GetEntityData(target).propertyData:GetLongProp("hp")
    Kestrun.KxLuaWrapper.UpdateEntityProp(target, "hp", math.max(0, life - extra))
end)

return strength
