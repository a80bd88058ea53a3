-- Shows a word above an entity if the hero's skill has missed it.
--
--     misses.watch(entity)    when the hero begins to use a skill against an entity
local entities = require("entities")
local events = require("events")
local combatText = require("play.combatText")
local routines = require("routines")
local texts = require("texts")

-- Seconds from the end of a skill until its arrow has arrived and the server has reported the damage.
local DAMAGE_DELAY = 0.45

local misses = {}
-- When the hero has hit somebody last, and how many skills it has used.
local lastHitTime, skillCount = 0, 0

function misses.watch(entity)
    skillCount = skillCount + 1
    local start, number = Engine.Time.RealNow, skillCount
    routines.start(function()
        local hero = entities.getHero()
        while entities.getHero() == hero and hero.state == entities.ATTACKING and skillCount == number do routines.wait() end
        routines.wait(DAMAGE_DELAY)
        local hasHit = lastHitTime >= start
        local isEntityAlive = entities.all[entity.id] == entity and not entity.isDead
        if not hasHit and isEntityAlive and not entities.isDefeated(hero) then combatText.showWord(entity.id, texts.missed) end
    end)
end

events.listen(events.DAMAGE, function(attackerId)
    if attackerId == entities.heroId then lastHitTime = Engine.Time.RealNow end
end)

return misses
