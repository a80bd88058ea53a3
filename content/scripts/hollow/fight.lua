-- The fight in the hollow. The Old Cairn lies there as a heap of stones until the hero comes near. Then it gets up, and bars
-- close both rings until one of the two has fallen. Online too it is the scripts that lead all who live there.
local advice = require("hollow.advice")
local bars = require("hollow.bars")
local entities = require("entities")
local cairn = require("hollow.cairn")
local events = require("events")
local cutscene = require("hollow.cutscene")
local lantern = require("hollow.lantern")
local place = require("place")
local routines = require("routines")
local squire = require("hollow.squire")

-- The floor's middle, and how near to it the Cairn hears the hero: later than where he arrives, and behind it up to the floor's edge, so
-- that nobody gets past it unheard, to the stairs.
local MIDDLE, NEAR, BEHIND = { x = 0, z = -4 }, 9, 16

-- What is going on there, while the hero is there.
local visit

-- A shade isn't.
local function isThere()
    local hero = entities.getHero()
    return hero ~= nil and not entities.isDefeated(hero)
end

local function isNear(hero) return entities.getDistance(hero, MIDDLE) < (hero.z < MIDDLE.z and BEHIND or NEAR) end

local function isHeard() return isThere() and isNear(entities.getHero()) or cairn.isHurt() end

-- Until the hero comes near.
local function approach()
    cairn.reset()
    while not isHeard() do
        squire.step()
        routines.wait()
    end
end

-- Until one of the two has fallen; true when it is the Cairn.
local function fight()
    squire.moveToHero()
    bars.close()
    cairn.getUp(entities.getHero())
    while true do
        local foe = place.findGuardian()
        if foe and foe.isDead then return true end
        if not foe or not isThere() then return false end
        cairn.step(entities.getHero())
        squire.step(foe)
        routines.wait()
    end
end

local function play()
    while not isThere() do routines.wait() end
    lantern.add()
    cutscene.clearStones()
    bars.open()
    squire.join()
    routines.start(advice.giveOnArrival)
    approach()
    while not fight() do
        cairn.endFight()
        squire.recover()
        while not isThere() do routines.wait() end
        advice.giveAfterDefeat()
        bars.open()
        approach()
    end
    cairn.endFight()
    squire.recover()
    -- Whatever becomes of the story, he has won.
    events.raise(events.VICTORY, place.findGuardian())
    events.raise(events.VICTORY_SHOWN, cutscene.play(place.findGuardian().id, bars.open))
    routines.start(advice.giveAfterVictory)
    while true do
        squire.step()
        routines.wait()
    end
end

local function leave()
    if not visit then return end
    routines.stop(visit)
    visit = nil
    cutscene.stop()
    cairn.endFight()
    lantern.remove()
end

events.listen(events.SCENE_OPENED, function()
    -- Who comes back after a lost connection finds nobody whom the scripts had led.
    leave()
    if place.id ~= place.HOLLOW then return end
    visit = routines.start(play)
end)
events.listen(events.SCENE_CHANGE, leave)
