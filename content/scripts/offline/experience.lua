-- Gives the hero experience for defeated monsters in single-player mode.
local entities = require("entities")
local events = require("events")
local heroStats = require("offline.heroStats")
local heroes = require("heroes")
local levels = require("levels")
local server = require("server")
local tables = require("tables")

local experience = {}

-- Updates the hero's properties in the same way as a message from the server. So the client also notices a new level.
local function updateHero(properties) Kestrun.SceneHelper.GetHeroData().scene:UpdateHeroExtraProp(properties) end

-- Adds the experience for a monster. A guardian gives as much as the current level takes.
function experience.gain(monster)
    local hero = entities.getHero()
    if not hero then return end
    local oldExperience = heroes.getExperience()
    local oldLevel = levels.getLevel(oldExperience)
    local gained = monster.isGuardian and levels.getLength(oldLevel) or tables.row("monster", monster.row).monsterLevel
    local newExperience = oldExperience + gained
    heroes.setExperience(newExperience)
    local newLevel = levels.getLevel(newExperience)
    if newLevel == oldLevel then
        updateHero({ exp = newExperience })
        return
    end

    local properties = heroStats.get(newLevel)
    properties.exp, properties.level = newExperience, newLevel
    -- A new level restores all health, including what the hero's buffs add to the maximum.
    local healthFromBuffs = math.max(hero.hpMax - heroStats.get(hero.level).hpMax, 0)
    properties.hp = entities.isDefeated(hero) and hero.hp or properties.hpMax + healthFromBuffs
    updateHero(properties)
    server.raise("Risen", { eid = hero.id, level = newLevel })
end

events.listen(events.ENTITY_ADDED, function(id)
    if id == entities.heroId then Kestrun.KxLuaWrapper.UpdateEntityProp(id, "exp", heroes.getExperience()) end
end)

return experience
