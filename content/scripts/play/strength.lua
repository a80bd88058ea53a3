-- Extra damage of heroes who are stronger than a beginner, where scripts decide about damage. The client only
-- calculates the damage of a beginner; this module subtracts the rest from the target's health.
local entities = require("entities")
local events = require("events")
local place = require("place")
local tables = require("tables")

local BEGINNER_LEVEL = 1

local strength = {}

-- Returns the hero's attack value, which depends on the level and on the gear. Buffs don't count, as on the server.
function strength.getAttack() return Kestrun.SceneHelper.GetHeroData().coreProp:GetFloatProp("atk", false) end

-- Returns how much damage a hit causes in addition to what the client has calculated.
function strength.getExtraDamage(attackerId, targetId, damage)
    local hero = entities.getHero()
    local isHeroAttacking = hero and attackerId == hero.id and targetId ~= hero.id
    if not isHeroAttacking or damage <= 0 or not place.isClientControlled() then return 0 end
    local beginnerAttack = tables.row("level_attribute", BEGINNER_LEVEL).base_atk
    return math.floor(damage * (strength.getAttack() / beginnerAttack - 1))
end

events.listen(events.DAMAGE, function(attackerId, targetId, damage)
    local extra = strength.getExtraDamage(attackerId, targetId, damage)
    if extra == 0 then return end
    -- The entity's "hp" in scripts doesn't contain this hit before the next frame.
    local health = Kestrun.SceneHelper.GetEntityData(targetId).propertyData:GetLongProp("hp")
    Kestrun.KxLuaWrapper.UpdateEntityProp(targetId, "hp", math.max(0, health - extra))
end)

return strength
