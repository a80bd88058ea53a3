-- A blow that was meant for somebody and met nobody says so, above whom it has missed.
local entities = require("entities")
local events = require("events")
local combatText = require("play.combatText")
local routines = require("routines")
local texts = require("texts")

-- Seconds from a skill's end until its arrow has flown and the server has told.
local FLIGHT = 0.45

local misses = {}
-- When the hero last hit somebody, and how many skills he has used.
local met, used = 0, 0

-- The hero begins to strike at somebody.
function misses.watch(entity)
    used = used + 1
    local start, number = Engine.Time.RealNow, used
    routines.start(function()
        local own = entities.getHero()
        while entities.getHero() == own and own.state == entities.ATTACKING and used == number do routines.wait() end
        routines.wait(FLIGHT)
        if met < start and entities.all[entity.id] == entity and not entity.isDead and not entities.isDefeated(own) then
            combatText.showWord(entity.id, texts.missed)
        end
    end)
end

events.listen(events.DAMAGE, function(hitter)
    if hitter == entities.heroId then met = Engine.Time.RealNow end
end)

return misses
