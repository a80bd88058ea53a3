-- Whoever ends the story or reaches the last level has a small feast. All who are there see lights rise around him; he himself reads in
-- large letters what he is now, and then what is left to do. Of a story's end the others read, too.
local entities = require("entities")
local camera = require("play.camera")
local effects = require("effects")
local events = require("events")
local ground = require("ground")
local levels = require("levels")
local messages = require("messages")
local routines = require("routines")
local server = require("server")
local sounds = require("sounds")
local texts = require("texts")

-- Effects that rise together: a new level, somebody arrives, healing.
local LIGHTS = { 41, 45, 42 }
-- How often they do at the story's end and on the last level, seconds from one time to the next, and how many metres from him.
local HERO, MASTER, BETWEEN, AWAY = 5, 9, 1.1, 2.6

local celebration = {}

-- Each time in the gaps of the last one.
local function surround(entity, time)
    for at, light in ipairs(LIGHTS) do
        local angle = (at + time / 2) * 2 * math.pi / #LIGHTS
        local x, z = entity.x + math.sin(angle) * AWAY, entity.z + math.cos(angle) * AWAY
        effects.play(light, x, ground.getHeight(x, entity.y, z) or entity.y, z)
    end
end

-- Within a routine.
local function shine(id, times)
    for time = 1, times do
        if not entities.all[id] then return end
        surround(entities.all[id], time)
        routines.wait(BETWEEN)
    end
end

local function hail(name, text)
    sounds.play("arrival")
    events.raise(events.CELEBRATION, name, text)
end

-- Somebody has reached the last level. Within a routine.
function celebration.celebrateLastLevel(id)
    if id == entities.heroId then hail(texts.master:format(levels.MAX), texts.mastered) end
    shine(id, MASTER)
end

-- The player's hero has come to the end of the story. Gives the seconds that it takes.
function celebration.celebrateStory()
    hail(texts.hero, texts.storyEnds)
    camera.stayNear(HERO * BETWEEN)
    routines.start(shine, entities.heroId, HERO)
    return HERO * BETWEEN
end

-- So has somebody. The player's own has begun to celebrate already.
server.listen("Hailed", function(hailed)
    local entity = entities.all[hailed.eid]
    if not entity or hailed.eid == entities.heroId then return end
    messages.add(texts.isHero:format(entity.name))
    routines.start(shine, hailed.eid, HERO)
end)

return celebration
