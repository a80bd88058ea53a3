-- The celebration when a hero ends the story or reaches the last level. All players nearby see lights around the hero.
-- The hero's own player also reads a title in large letters, and then what is left to do.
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

-- The effects that appear together, by their rows in the table "effect": a new level, an arrival, and healing.
local LIGHTS = { 41, 45, 42 }
-- How many times they appear, for the end of the story and for the last level.
local STORY_ROUNDS, LEVEL_ROUNDS = 5, 9
-- Seconds from one time to the next.
local ROUND_DURATION = 1.1
-- Metres from the hero.
local RADIUS = 2.6

local celebration = {}

local function showLights(hero, round)
    for index, light in ipairs(LIGHTS) do
        -- In each round, the lights are in the gaps of the previous one.
        local angle = (index + round / 2) * 2 * math.pi / #LIGHTS
        local x, z = hero.x + math.sin(angle) * RADIUS, hero.z + math.cos(angle) * RADIUS
        effects.play(light, x, ground.getHeight(x, hero.y, z) or hero.y, z)
    end
end

-- A routine that shows the lights around a hero for a number of rounds.
local function showAllLights(id, rounds)
    for round = 1, rounds do
        if not entities.all[id] then return end
        showLights(entities.all[id], round)
        routines.wait(ROUND_DURATION)
    end
end

local function showTitle(title, text)
    sounds.play("arrival")
    events.raise(events.CELEBRATION, title, text)
end

-- A routine that celebrates the last level of any hero.
function celebration.celebrateLastLevel(id)
    if id == entities.heroId then showTitle(texts.maxLevelTitle:format(levels.MAX), texts.maxLevelText) end
    showAllLights(id, LEVEL_ROUNDS)
end

-- Celebrates that the player's own hero has ended the story. Returns how many seconds this takes.
function celebration.celebrateStory()
    local duration = STORY_ROUNDS * ROUND_DURATION
    showTitle(texts.heroTitle, texts.storyEnds)
    camera.stayNear(duration)
    routines.start(showAllLights, entities.heroId, STORY_ROUNDS)
    return duration
end

-- Another player's hero has ended the story.
server.listen("Hailed", function(event)
    local hero = entities.all[event.eid]
    if not hero or event.eid == entities.heroId then return end
    messages.add(texts.playerBecameHero:format(hero.name))
    routines.start(showAllLights, event.eid, STORY_ROUNDS)
end)

return celebration
