-- What the player should do next, from the first ram to the end of the story and the last level. It follows from the
-- hero's current state, so the player can do everything in another order, and finds the right step after a break.
--
--     local step = quest.getNext()
--
-- A step has "words", which are the text and the keys that the player reads, and "action", which is a key in
-- "texts.promptActions", or nil. The line only shows the key E while E does this action. There can be no step.
local arrows = require("play.arrows")
local entities = require("entities")
local achievements = require("achievements")
local camera = require("play.camera")
local events = require("events")
local celebration = require("play.celebration")
local gear = require("gear")
local levels = require("levels")
local outfits = require("outfits")
local place = require("place")
local routines = require("routines")
local tables = require("tables")
local target = require("play.target")
local texts = require("texts")
local thieves = require("play.thieves")

-- The level that a hero needs to beat the Old Cairn.
local CAIRN_LEVEL = tables.parameter("guardianMatch")
-- Seconds from one update of the step to the next.
local UPDATE_PAUSE = 0.5
-- The keys of Odo and of the gate between the valley and the hollow in the files of these places.
local ODO, GATE = "41", "51"
-- Metres from a goal within which no arrows are needed if the player sees it. For the gate in the hollow, where heroes
-- arrive, it is less.
local GOAL_DISTANCE, HOLLOW_GATE_DISTANCE = 9, 3
-- Metres above the ground at which Odo and the gate must be visible.
local VISIBLE_HEIGHT = 1.4
-- The distance and the height for what the Old Cairn has left, which lies on the ground.
local LOOT_DISTANCE, LOOT_HEIGHT = 4, 0.3

-- Creates a step. Its text can contain a level. In front of the text, the player reads a key, if there is one.
local function createStep(name, action, level)
    local words = texts.quest[name]
    local key, text = words[1], words.text:format(level)
    return { action = action, words = { key, text = text } }
end

local DEFEAT_RAMS = createStep("rams", nil, CAIRN_LEVEL)
local CATCH_THIEF = createStep("thief")
local GAIN_LEVELS = createStep("grow", nil, CAIRN_LEVEL)
local REACH_LAST_LEVEL = createStep("master", nil, levels.MAX)
local ENTER_HOLLOW = createStep("enter", "enter")
local LEAVE_HOLLOW = createStep("leave", nil, CAIRN_LEVEL)
local START_FIGHT = createStep("fight")
local WIN_FIGHT = createStep("beat")
local TAKE_LOOT = createStep("take", "take")
local SHOW_TROPHY = createStep("show", "talk")
local FIGHT_AGAIN = createStep("again")

-- "isLeadingToOdo" is true while a lesson tells the player to talk to Odo. The module "ui.tutorial" sets it.
local quest = { isLeadingToOdo = false }
-- The current step, when the next update is due, and whether the hero has beaten the Old Cairn during this visit to the
-- hollow.
local currentStep, nextUpdate, hasWon = nil, 0, false
-- What "findGoals" has returned for this place, and the routine that shows arrows to these goals, or nil.
local goals, arrowRoutine = {}, nil

-- Returns whether the hero has ended the story by showing the trophy to Odo.
function quest.isOver() return achievements.has(achievements.SHOWED_TROPHY) end

-- Returns whether the hero has beaten the Old Cairn, but hasn't shown the trophy to Odo yet.
function quest.hasNews() return outfits.hasTrophy() and achievements.isMissing(achievements.SHOWED_TROPHY) end

-- Returns the step in the hollow before the victory.
local function findHollowStep(hero)
    if hasWon then return TAKE_LOOT end
    if place.guardianState.isAwake then return WIN_FIGHT end
    return hero.level < CAIRN_LEVEL and LEAVE_HOLLOW or START_FIGHT
end

-- Returns the item that the Old Cairn has left for the hero to wear, or nil.
local function findLoot()
    if not hasWon then return nil end
    for _, entity in pairs(entities.all) do
        if entity.kind == entities.DROP and outfits.canWear(entity.row) then return entity end
    end
    return nil
end

-- The story only takes place in the valley and in the hollow.
local function isInStoryPlace() return place.id == place.VALLEY or place.id == place.HOLLOW end

local function findStep()
    local hero = entities.getHero()
    if not hero or entities.isDefeated(hero) or not isInStoryPlace() then return nil end
    if findLoot() then return TAKE_LOOT end
    if thieves.haveHeroGear() then return CATCH_THIEF end
    if quest.hasNews() then return SHOW_TROPHY end
    if outfits.hasTrophy() then
        if not quest.isOver() or hero.level >= levels.MAX then return nil end
        return hasWon and FIGHT_AGAIN or REACH_LAST_LEVEL
    end
    if place.id == place.HOLLOW then return findHollowStep(hero) end
    if hero.level >= CAIRN_LEVEL then return ENTER_HOLLOW end
    return gear.findItem(gear.BACK) and GAIN_LEVELS or DEFEAT_RAMS
end

-- Returns the next step. After the story it is nil as soon as the hero has reached the last level.
function quest.getNext()
    if Engine.Time.RealNow >= nextUpdate then
        currentStep, nextUpdate = findStep(), Engine.Time.RealNow + UPDATE_PAUSE
    end
    return currentStep
end

-- Ends the story, because the hero has shown the trophy to Odo. There is no next step until the celebration is over.
function quest.finish()
    achievements.add(achievements.SHOWED_TROPHY)
    thieves.forgetNews()
    currentStep, nextUpdate = nil, Engine.Time.RealNow + celebration.celebrateStory()
    events.raise(events.STORY_ENDED)
end

-- Returns the position of an object in the place's file, and the distance within which no arrows lead to it. Returns nil
-- if there is no such object.
local function createGoal(object, distance)
    if not object then return nil end
    return { x = object.spawnPos[1], y = object.spawnPos[2], z = object.spawnPos[3], distance = distance }
end

-- Returns the positions in this place to which arrows lead, by the steps for which they do.
local function findGoals()
    if not isInStoryPlace() then return {} end
    local objects = place.loadInhabitants()
    if place.id == place.HOLLOW then
        local exit = createGoal(objects.doodad[GATE], HOLLOW_GATE_DISTANCE)
        return { [LEAVE_HOLLOW] = exit, [SHOW_TROPHY] = exit }
    end
    return {
        [SHOW_TROPHY] = createGoal(objects.npc[ODO], GOAL_DISTANCE),
        [ENTER_HOLLOW] = createGoal(objects.doodad[GATE], GOAL_DISTANCE),
        [REACH_LAST_LEVEL] = createGoal(objects.doodad[GATE], GOAL_DISTANCE),
    }
end

-- Returns whether the player sees a position nearby: within a distance from the hero, and at a height above the ground.
local function isFound(hero, position, distance, height)
    if entities.getDistance(hero, position) > distance then return false end
    return Kestrun.KxLuaWrapper.IsInSight(position.x, position.y + height, position.z)
end

-- Returns the position to which arrows lead now, or nil.
local function findArrowGoal(hero)
    -- A lesson can lead to Odo, too. Its arrows are those of the step in which the hero shows Odo the trophy.
    local step = quest.isLeadingToOdo and SHOW_TROPHY or quest.getNext()
    -- The nearest monster may be out of view, or below the cliff.
    if step == DEFEAT_RAMS or step == GAIN_LEVELS then return target.findFarFoe() end
    if target.isFighting() then return nil end

    if step == TAKE_LOOT then
        local loot = findLoot()
        return loot and not isFound(hero, loot, LOOT_DISTANCE, LOOT_HEIGHT) and loot or nil
    end
    -- Right after the victory, the player sees the exit.
    local goal = not hasWon and goals[step]
    return goal and not isFound(hero, goal, goal.distance, VISIBLE_HEIGHT) and goal or nil
end

events.listen(events.SCENE_OPENED, function()
    if arrowRoutine then routines.stop(arrowRoutine) end
    goals = findGoals()
    arrowRoutine = routines.start(arrows.showPath, isInStoryPlace, findArrowGoal)
end)
-- Turns a hero who comes out of the hollow to the next goal, unless that is the hollow itself.
events.listen(events.SCENE_SHOWN, function()
    local hero = entities.getHero()
    local goal = hero and place.hasLeftHollow() and findArrowGoal(hero)
    if goal and entities.getDistance(hero, goal) > GOAL_DISTANCE then camera.lookAhead(goal) end
end)
events.listen(events.VICTORY, function() hasWon = true end)
events.listen(events.SCENE_CHANGE, function()
    currentStep, nextUpdate, hasWon = nil, 0, false
    if arrowRoutine then routines.stop(arrowRoutine) end
end)

return quest
