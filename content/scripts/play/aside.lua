-- Where the hero arrives, lands, gets up, mounts, gets off or takes another shape he may stand in somebody. Then he steps aside.
local beings = require("beings")
local blessings = require("play.blessings")
local data = require("data")
local events = require("events")
local hero = require("play.hero")
local press = require("play.press")
local riding = require("play.riding")
local room = require("room")
local routines = require("routines")

-- Seconds until he is in the saddle, or where the server puts him, and in which others see that somebody has stepped aside.
local SETTLES, SEEN = 0.4, 0.7
-- How he is there. On his way are those whom no key leads.
local ON_FOOT, RIDES, LIES, ON_HIS_WAY, FLIES, RAM = 1, 2, 3, 4, 5, 6

local last = ON_FOOT

local function posture(own)
    if own.state == beings.SOARS then return FLIES end
    if own.state == beings.RUNS and not hero.isSteered() then return ON_HIS_WAY end
    return beings.isFallen(own) and LIES or riding.isOn(own) and RIDES or blessings.shape() and RAM or ON_FOOT
end

local function step()
    local own = beings.hero()
    local width = riding.isOn(own) and riding.WIDTH or room.WIDTH
    if own.state ~= beings.STANDS or press.isWaiting() or beings.isFallen(own) or hero.isSteered() or beings.isGuest(own) then return end
    beings.locateAll()
    if room.isFree(own, own, width) then return end
    local place = room.near(own, width)
    if place then hero.walkTo(place.x, place.y, place.z) end
end

local function look()
    local own = beings.hero()
    if not own or posture(own) == last then return end
    local lands = last == FLIES
    last = posture(own)
    routines.start(function()
        -- Who lands stands where he is seen.
        routines.wait(lands and 0 or SETTLES)
        -- Of several who have come there at once one after the other does so, or all would go the same way.
        if beings.hero() == own then routines.wait(SEEN * room.countLater(own)) end
        if beings.hero() == own then step() end
    end)
end

data.listen(data.HERO, look)
data.listen(data.HERO_BUFFS, look)

-- Others may have come there before him.
events.listen(events.ARRIVAL, step)
