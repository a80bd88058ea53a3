-- The hero's visit to the hollow. The Old Cairn lies there as a heap of stones until the hero comes near. Then it gets
-- up, and bars close both gates until one of the two is defeated. Online, too, scripts control everything in this
-- place.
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

-- The middle of the floor.
local MIDDLE = { x = 0, z = -4 }
-- Metres from the middle at which the Cairn notices the hero. The gate where heroes arrive is farther away. Behind the
-- middle, the distance reaches to the edge of the floor, so that no hero gets past the Cairn to the stairs.
local NOTICE_DISTANCE, NOTICE_DISTANCE_BEHIND = 9, 16

-- The routine that runs while the hero is in the hollow, or nil.
local visit

local function isHeroAlive()
    local hero = entities.getHero()
    return hero ~= nil and not entities.isDefeated(hero)
end

local function waitForHero()
    while not isHeroAlive() do routines.wait() end
end

local function isHeroNear()
    if not isHeroAlive() then return false end
    local hero = entities.getHero()
    local isBehind = hero.z < MIDDLE.z
    return entities.getDistance(hero, MIDDLE) < (isBehind and NOTICE_DISTANCE_BEHIND or NOTICE_DISTANCE)
end

-- Waits until the hero comes near, or somebody hits the Cairn from afar.
local function waitForFight()
    cairn.reset()
    while not isHeroNear() and not cairn.isHurt() do
        squire.step()
        routines.wait()
    end
end

-- Runs the fight. Returns true if the hero has won, and false if the hero was defeated.
local function fight()
    squire.moveToHero()
    bars.close()
    cairn.getUp(entities.getHero())
    while true do
        local guardian = place.findGuardian()
        if guardian and guardian.isDead then return true end
        if not guardian or not isHeroAlive() then return false end
        cairn.step(entities.getHero())
        squire.step(guardian)
        routines.wait()
    end
end

-- Repeats the fight until the hero wins it.
local function fightUntilVictory()
    while true do
        waitForFight()
        local hasWon = fight()
        cairn.endFight()
        squire.recover()
        if hasWon then return end
        waitForHero()
        advice.giveAfterDefeat()
        bars.open()
    end
end

local function runVisit()
    waitForHero()
    lantern.add()
    cutscene.clearStones()
    bars.open()
    squire.join()
    -- The advice waits, and the fight must not wait for it.
    routines.start(advice.giveOnArrival)

    fightUntilVictory()
    -- The victory counts even if the cutscene fails.
    events.raise(events.VICTORY, place.findGuardian())
    events.raise(events.VICTORY_SHOWN, cutscene.play(place.findGuardian().id, bars.open))
    routines.start(advice.giveAfterVictory)

    while true do
        squire.step()
        routines.wait()
    end
end

local function endVisit()
    if not visit then return end
    routines.stop(visit)
    visit = nil
    cutscene.stop()
    cairn.endFight()
    lantern.remove()
end

events.listen(events.SCENE_OPENED, function()
    -- After a lost connection, the entities of the previous visit don't exist any more.
    endVisit()
    if place.id == place.HOLLOW then visit = routines.start(runVisit) end
end)
events.listen(events.SCENE_CHANGE, endVisit)
