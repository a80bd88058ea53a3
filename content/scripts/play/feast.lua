-- Whoever reaches the last level has a small feast: lights rise around him, large letters say what he is now, and then he
-- reads that nothing is left to prove.
local beings = require("beings")
local effects = require("effects")
local events = require("events")
local ground = require("ground")
local hint = require("hint")
local routines = require("routines")
local sounds = require("sounds")
local texts = require("texts")

-- Effects that rise together: a new level, somebody arrives, healing.
local LIGHTS = { 41, 45, 42 }
-- How often they do, seconds from one time to the next, and how many metres from him.
local TIMES, BETWEEN, AWAY = 9, 1.1, 2.6

local feast = {}

-- Each time in the gaps of the last one.
local function surround(being, time)
    for at, light in ipairs(LIGHTS) do
        local angle = (at + time / 2) * 2 * math.pi / #LIGHTS
        local x, z = being.x + math.sin(angle) * AWAY, being.z + math.cos(angle) * AWAY
        effects.play(light, x, ground.height(x, being.y, z) or being.y, z)
    end
end

-- Within a routine.
function feast.hold(id)
    local isOwn = id == beings.heroId
    if isOwn then
        sounds.play("arrival")
        events.raise(events.MASTERY)
    end
    for time = 1, TIMES do
        if not beings.all[id] then return end
        surround(beings.all[id], time)
        routines.wait(BETWEEN)
    end
    if isOwn then hint.tell(texts.mastered) end
end

return feast
