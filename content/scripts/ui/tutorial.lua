-- The tutorial: one line at a time explains how to walk, look, attack and talk. Three more lines wait for their occasion: the first ride
-- behind another player, the first banner stone that the hero comes to, and the first fight with the Old Cairn, in which the player must
-- learn to roll. A lesson disappears for good when the player has done it. While there is no lesson, the line shows the next quest.
local blessings = require("play.blessings")
local prompt = require("play.prompt")
local entities = require("entities")
local task = require("play.task")
local hint = require("hint")
local keys = require("keys")
local place = require("place")
local quest = require("play.quest")
local riding = require("play.riding")
local routines = require("routines")
local tables = require("tables")
local texts = require("texts")
local thieves = require("play.thieves")
local view = require("view")

local input, prefs = Engine.Input, Engine.Prefs
local RIGHT_BUTTON = 1
-- The preferences with this prefix name the lessons that the player has done.
local DONE_PREFIX = "learned_"
-- The level that a hero needs to beat the Old Cairn. From this level on, the player isn't a beginner any more.
local CAIRN_LEVEL = tables.parameter("guardianMatch")
-- The player has learned to walk after this many metres, and to look around after this many degrees.
local WALK_DISTANCE, LOOK_ANGLE = 4, 25
-- Greater changes within a frame don't count, because the hero or the camera was moved by something else.
local MAX_STEP, MAX_TURN = 5, 90
-- Seconds between two lines, and in which a line fades in or out.
local PAUSE, FADE_TIME = 1.2, 0.3
-- Some lessons aren't necessary. They disappear until the next start when the player has seen them for this many seconds.
local MAX_READING_TIME = 40
-- Seconds until a lesson that the player has read, but hasn't done, is shown again. Meanwhile, there is time for the quests.
local REPEAT_PAUSE = 120
local MAX_KEYS = 4

-- Returns a function that adds up the changes of a value, and returns their sum. It must be called in each frame. "getValue" can return
-- nil while the changes don't count.
local function createCounter(getValue, maxChange)
    local sum, lastValue = 0, nil
    return function()
        local value = getValue()
        if value and lastValue then
            local change = math.abs(value - lastValue)
            if change < maxChange then sum = sum + change end
        end
        lastValue = value
        return sum
    end
end

-- The functions "create…Check" create the checks of lessons, see "createCheck" below.

-- Creates a check whether the hero is in a state.
local function createStateCheck(state)
    return function()
        local hero = entities.getHero()
        return hero ~= nil and hero.state == state
    end
end

local function createWalkCheck()
    local function countAlong(axis)
        return createCounter(function() return entities.getHero() and entities.getHero()[axis] end, MAX_STEP)
    end
    local getX, getZ = countAlong("x"), countAlong("z")
    return function() return getX() + getZ() > WALK_DISTANCE end
end

local function createLookCheck()
    local getAngle = createCounter(function()
        local isTurning = input.GetMouseButton(RIGHT_BUTTON) or input.TouchCount > 0
        return isTurning and Engine.Camera.Main.Transform.EulerAngles.Y or nil
    end, MAX_TURN)
    return function() return getAngle() > LOOK_ANGLE end
end

-- Returns whether the hero talks, or has talked with Odo. Only Odo lends horses.
local function hasTalked() return task.isTalking() or entities.getHero() ~= nil and riding.hasHorse() end

local function isPassenger()
    local hero = entities.getHero()
    return hero ~= nil and entities.isPassenger(hero)
end

-- Returns a function that returns whether the hero has just got off another player's horse.
local function createDismountCheck()
    local wasPassenger = false
    return function()
        local hasGotOff = wasPassenger and entities.getHero() ~= nil and not isPassenger()
        wasPassenger = isPassenger()
        return hasGotOff
    end
end

-- Only the blessings of banner stones have texts.
local function hasStoneBlessing()
    for _, blessing in ipairs(blessings.all) do
        if texts.blessings[blessing.id] then return true end
    end
    return false
end

local function isOutsideHollow() return place.id ~= place.HOLLOW end

-- Odo and the mossrams, which are the first foes, live in the valley.
local function isInValley() return place.id == place.VALLEY end

-- A hero that was robbed has something more important to do.
local function hasTimeToTalk() return isInValley() and not thieves.haveHeroGear() end

-- All lessons. The first one that is due is shown, so those that wait for an occasion come before those that are due for a long time. The
-- player must learn to walk before anything else, but a passenger can't walk. A lesson has these fields:
--   name           the key of its text
--   isDue          returns whether it is of use now
--   isForBeginners true if the lesson is only shown to beginners
--   createCheck    creates the lesson's check: a function that is called in each frame, and returns whether the player has done the
--                  lesson. Some checks add up movements, so each start of the tutorial needs new ones
--   remainingTime  how many seconds it is still shown. Without this field, it stays until it is done
--   isRepeated     true if the lesson comes back after that, until it is done
--   action         what the key E must do for this lesson. While it does something else, the line doesn't mention the key
local LESSONS = {
    { name = "dismount", isDue = isPassenger, createCheck = createDismountCheck },
    { name = "walk", isForBeginners = true, isDue = isOutsideHollow, createCheck = createWalkCheck },
    {
        name = "stone",
        isDue = function() return prompt.getAction() == "touch" end,
        createCheck = function() return hasStoneBlessing end,
    },
    {
        name = "look",
        isForBeginners = true,
        isDue = isOutsideHollow,
        createCheck = createLookCheck,
        remainingTime = MAX_READING_TIME,
    },
    {
        name = "strike",
        isForBeginners = true,
        isDue = isInValley,
        createCheck = function() return createStateCheck(entities.ATTACKING) end,
    },
    {
        name = "talk",
        action = "talk",
        isDue = hasTimeToTalk,
        createCheck = function() return hasTalked end,
        remainingTime = MAX_READING_TIME,
        isRepeated = true,
    },
    {
        name = "roll",
        isDue = function() return place.guardianState.isAwake end,
        createCheck = function() return createStateCheck(entities.ROLLING) end,
    },
}

for _, lesson in ipairs(LESSONS) do lesson.words = texts.lessons[lesson.name] end

local tutorial = {}

-- Returns the lesson to show now, or else the next quest. Returns nil while the hero is defeated, because it can't do any of it.
local function findLesson()
    local hero = entities.getHero()
    if hero and entities.isDefeated(hero) then return nil end
    local isBeginner = hero ~= nil and hero.level < CAIRN_LEVEL and not quest.isOver()
    for _, lesson in ipairs(LESSONS) do
        local isPausing = lesson.pauseEnd and Engine.Time.RealNow < lesson.pauseEnd
        local hasTime = not isPausing and (not lesson.remainingTime or lesson.remainingTime > 0)
        local isSuitable = isBeginner or not lesson.isForBeginners
        if not lesson.isDone and isSuitable and hasTime and lesson.isDue() then return lesson end
    end
    return quest.getNext()
end

-- Fades the line to an alpha value. If a hint appears in the same place, the line disappears at once, because nobody could read both.
local function fade(group, alpha)
    local start, startTime = group.Alpha, Engine.Time.RealNow
    while group.Alpha ~= alpha do
        if hint.isShown() then
            group.Alpha = 0
            return
        end
        local progress = math.min(1, (Engine.Time.RealNow - startTime) / FADE_TIME)
        group.Alpha = start + (alpha - start) * progress
        routines.wait()
    end
end

-- Shows a line in the part "lesson" of a window. "words" has a text, the names of up to four keys, and the mouse button to press: "left",
-- "right" or nil.
function tutorial.showLine(window, words)
    local line = view.new(window:getPart("lesson"))
    line:setText("text", words.text)
    line:setVisible("mouse", words.mouse ~= nil)
    line:setVisible("mouse/left", words.mouse == "left")
    line:setVisible("mouse/right", words.mouse == "right")
    for number = 1, MAX_KEYS do
        local key, part = words[number], "key" .. number
        line:setVisible(part, key ~= nil)
        if key then line:setText(part .. "/label", keys.getLabel(key)) end
    end
end

-- The lines without keys, by the words that they replace. They are kept so that no frame needs new tables.
local touchWords, keylessWords = {}, {}

local function getReplacement(replacements, words, text)
    if not replacements[words] then replacements[words] = { text = text } end
    return replacements[words]
end

-- Returns the words for a lesson: without keys if the player has none, or if the key does something else now.
local function chooseWords(lesson)
    local words = lesson.words
    if keys.isTouchOnly then return getReplacement(touchWords, words, words.touch or words.text) end
    local isOtherAction = lesson.action and prompt.getAction() ~= lesson.action
    return isOtherAction and getReplacement(keylessWords, words, words.text) or words
end

-- Notices when the player does something that a lesson teaches, even if the lesson was never shown. Runs as a routine.
function tutorial.watch()
    local checks = {}
    for _, lesson in ipairs(LESSONS) do
        lesson.isDone = prefs.Has(DONE_PREFIX .. lesson.name)
        if not lesson.isDone then checks[lesson] = lesson.createCheck() end
    end
    while next(checks) do
        routines.wait()
        for lesson, check in pairs(checks) do
            if check() then
                prefs.Set(DONE_PREFIX .. lesson.name, 1)
                lesson.isDone = true
                checks[lesson] = nil
            end
        end
    end
end

-- Returns whether the player can read the line now. Hints and announcements come first.
local function isReadable(window) return not window.isCovered and not window.isAnnouncing and not hint.isShown() end

-- Shows the lessons and quests in the part "lesson" of a window. Runs as a routine, together with tutorial.watch.
function tutorial.show(window)
    local group = window:getPart("lesson", Engine.CanvasGroup)
    while true do
        local lesson = findLesson()
        quest.isLeadingToOdo = lesson ~= nil and lesson.action == "talk"
        if lesson and isReadable(window) then
            local shownWords = chooseWords(lesson)
            tutorial.showLine(window, shownWords)
            window:setVisible("lesson", true)
            fade(group, 1)
            while findLesson() == lesson and isReadable(window) do
                local words = chooseWords(lesson)
                if words ~= shownWords then tutorial.showLine(window, words) end
                shownWords = words
                routines.wait()
                if lesson.remainingTime then lesson.remainingTime = lesson.remainingTime - Engine.Time.RealDelta end
            end
            if lesson.isRepeated and lesson.remainingTime <= 0 then
                lesson.remainingTime, lesson.pauseEnd = MAX_READING_TIME, Engine.Time.RealNow + REPEAT_PAUSE
            end
            fade(group, 0)
            window:setVisible("lesson", false)
            routines.wait(PAUSE)
        end
        routines.wait()
    end
end

return tutorial
