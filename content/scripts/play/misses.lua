-- A blow that was meant for somebody and met nobody says so, above whom it has missed.
local beings = require("beings")
local events = require("events")
local numbers = require("play.numbers")
local routines = require("routines")
local texts = require("texts")

-- Seconds from a skill's end until its arrow has flown and the server has told.
local FLIGHT = 0.45

local misses = {}
-- When the hero last hit somebody, and how many skills he has used.
local met, used = 0, 0

-- The hero begins to strike at somebody.
function misses.watch(being)
    used = used + 1
    local start, number = Engine.Time.RealNow, used
    routines.start(function()
        local own = beings.hero()
        while beings.hero() == own and own.state == beings.STRIKES and used == number do routines.wait() end
        routines.wait(FLIGHT)
        if met < start and beings.all[being.id] == being and not being.isDead and not beings.isFallen(own) then
            numbers.say(being.id, texts.missed)
        end
    end)
end

events.listen(events.DAMAGE, function(hitter)
    if hitter == beings.heroId then met = Engine.Time.RealNow end
end)

return misses
