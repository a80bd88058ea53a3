-- Where the hero arrives, lands, gets up, mounts, gets off or takes another shape he may stand in somebody. Then he steps aside.
local entities = require("entities")
local blessings = require("play.blessings")
local data = require("data")
local events = require("events")
local hero = require("play.hero")
local actions = require("play.actions")
local riding = require("play.riding")
local spacing = require("spacing")
local routines = require("routines")

-- Seconds until he is in the saddle, or where the server puts him, and in which others see that somebody has stepped aside.
local SETTLES, SEEN = 0.4, 0.7
-- How he is there. On his way are those whom no key leads.
local ON_FOOT, RIDES, LIES, ON_HIS_WAY, FLIES, RAM = 1, 2, 3, 4, 5, 6

local last = ON_FOOT

local function posture(own)
    if own.state == entities.JUMPING then return FLIES end
    if own.state == entities.RUNNING and not hero.isSteered() then return ON_HIS_WAY end
    return entities.isDefeated(own) and LIES or riding.isRiding(own) and RIDES or blessings.getMonsterShape() and RAM or ON_FOOT
end

local function step()
    local own = entities.getHero()
    local width = riding.isRiding(own) and riding.WIDTH or spacing.WIDTH
    if own.state ~= entities.STANDING or actions.isWaiting() or entities.isDefeated(own) or hero.isSteered() or
        entities.isPassenger(own) then return end
    entities.updateAllPositions()
    if spacing.isFree(own, own, width) then return end
    local place = spacing.findFreePoint(own, width)
    if place then hero.walkTo(place.x, place.y, place.z) end
end

local function look()
    local own = entities.getHero()
    if not own or posture(own) == last then return end
    local lands = last == FLIES
    last = posture(own)
    routines.start(function()
        -- Who lands stands where he is seen.
        routines.wait(lands and 0 or SETTLES)
        -- Of several who have come there at once one after the other does so, or all would go the same way.
        if entities.getHero() == own then routines.wait(SEEN * spacing.countLaterPlayers(own)) end
        if entities.getHero() == own then step() end
    end)
end

data.listen(data.HERO, look)
data.listen(data.HERO_BUFFS, look)

-- Others may have come there before him.
events.listen(events.SCENE_SHOWN, step)
