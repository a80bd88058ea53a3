-- The first steps: one small line at a time says how to walk, look, strike and talk, what a banner stone is for when the first one is
-- near, and how to roll when the Old Cairn gets up, whose blows are the first to be told by red light. Once done, each is gone for good.
-- While none of them is due, what is worth doing next stands there.
local entities = require("entities")
local blessings = require("play.blessings")
local prompt = require("play.prompt")
local task = require("play.task")
local hint = require("hint")
local keys = require("keys")
local place = require("place")
local quest = require("play.quest")
local riding = require("play.riding")
local routines = require("routines")
local texts = require("texts")
local thieves = require("play.thieves")
local view = require("view")

local input, prefs = Engine.Input, Engine.Prefs
local RIGHT = 1
-- Among the preferences, with the lesson's name.
local DONE = "learned_"
-- Metres to walk, and degrees to turn the view. More metres or degrees than these in a frame are a leap.
local FAR, ROUND = 4, 25
local LEAP, JERK = 5, 90
-- Seconds between two, and in which one comes or goes.
local BETWEEN, FADING = 1.2, 0.3
-- Seconds after which one that nobody needs has been read, and makes room until the game starts again.
local READ = 40

-- By how much something has changed altogether.
local function sum(measure, most)
    local total, last = 0, nil
    return function()
        local now = measure()
        if now and last then
            local step = math.abs(now - last)
            total = total + (step < most and step or 0)
        end
        last = now
        return total
    end
end

local function isIn(state)
    return function()
        local own = entities.getHero()
        return own ~= nil and own.state == state
    end
end

local function isOutside() return place.id ~= place.HOLLOW end

-- Where the mossrams and Odo are.
local function isInValley() return place.id == place.VALLEY end

-- Whoever has been robbed wants his own back first.
local function hasTime() return isInValley() and not thieves.haveHeroItems() end

local function isAtStone() return prompt.getAction() == "touch" end

local function isBlessed()
    for _, blessing in ipairs(blessings.all) do
        if texts.blessings[blessing.id] then return true end
    end
    return false
end

-- The key of one with a "deed" is named while E does that.
-- In their order: when each is worth reading, and what tells whether it is done. Nobody gets anywhere before he can walk. Then one that
-- is only due at times comes before those that can wait.
local LESSONS = {
    { name = "walk", isDue = isOutside, watch = function()
        local function along(axis)
            return sum(function() return entities.getHero() and entities.getHero()[axis] end, LEAP)
        end
        local x, z = along("x"), along("z")
        return function() return x() + z() > FAR end
    end },
    { name = "stone", isDue = isAtStone, watch = function() return isBlessed end },
    { name = "look", isDue = isOutside, lasts = READ, watch = function()
        local turned = sum(function()
            return (input.GetMouseButton(RIGHT) or input.TouchCount > 0) and Engine.Camera.Main.Transform.EulerAngles.Y or nil
        end, JERK)
        return function() return turned() > ROUND end
    end },
    { name = "strike", isDue = isInValley, watch = function() return isIn(entities.ATTACKING) end },
    { name = "talk", deed = "talk", isDue = hasTime, lasts = READ, watch = function()
        return function() return task.isTalking() or entities.getHero() ~= nil and riding.hasHorse() end
    end },
    { name = "roll", isDue = function() return place.guardianState.isUp end, watch = function() return isIn(entities.ROLLING) end },
}

for _, lesson in ipairs(LESSONS) do lesson.words = texts.lessons[lesson.name] end

local lessons = {}

-- The next one that is worth reading now. A shade can do none of it.
local function find()
    local own = entities.getHero()
    if own and entities.isDefeated(own) then return nil end
    for _, lesson in ipairs(LESSONS) do
        if not lesson.isDone and (lesson.lasts or math.huge) > 0 and lesson.isDue() then return lesson end
    end
    return quest.getNext()
end

-- Two lines that lie on one another can't be read: as soon as one comes above the game, this one is gone.
local function fade(group, to)
    local from, start = group.Alpha, Engine.Time.RealNow
    while group.Alpha ~= to do
        if hint.isShown() then
            group.Alpha = 0
            return
        end
        group.Alpha = from + (to - from) * math.min(1, (Engine.Time.RealNow - start) / FADING)
        routines.wait()
    end
end

-- Keys as they stand on the keyboard, and the mouse with the button that is meant.
function lessons.draw(window, words)
    local line = view.at(window:part("lesson"))
    line:write("text", words.text)
    line:show("mouse", words.mouse ~= nil)
    line:show("mouse/left", words.mouse == "left")
    line:show("mouse/right", words.mouse == "right")
    for number = 1, 4 do
        local key = words[number]
        line:show("key" .. number, key ~= nil)
        if key then line:write("key" .. number .. "/label", keys.getLabel(key)) end
    end
end

local function drawNow(window, lesson)
    local words = lesson.words
    if keys.isTouchOnly then
        words = { text = words.touch or words.text }
    elseif lesson.deed and prompt.getAction() ~= lesson.deed then
        words = { text = words.text }
    end
    lessons.draw(window, words)
end

-- Within a routine: who does something before he reads of it knows it.
function lessons.watch()
    local watches = {}
    for _, lesson in ipairs(LESSONS) do
        lesson.isDone = prefs.Has(DONE .. lesson.name)
        if not lesson.isDone then watches[lesson] = lesson.watch() end
    end
    while next(watches) do
        routines.wait()
        for lesson, isDone in pairs(watches) do
            if isDone() then
                prefs.Set(DONE .. lesson.name, 1)
                lesson.isDone = true
                watches[lesson] = nil
            end
        end
    end
end

-- The player reads one line at a time: one above the game comes first, and so do large letters.
local function canRead(window) return not window.isCovered and not window.isAnnouncing and not hint.isShown() end

-- For a window with the part "lesson", within a routine, while another one watches.
function lessons.give(window)
    local group = window:part("lesson", Engine.CanvasGroup)
    while true do
        local lesson = find()
        quest.isLeadingToOdo = lesson ~= nil and lesson.deed == "talk"
        if lesson and canRead(window) then
            drawNow(window, lesson)
            window:show("lesson", true)
            fade(group, 1)
            while find() == lesson and canRead(window) do
                drawNow(window, lesson)
                routines.wait()
                if lesson.lasts then lesson.lasts = lesson.lasts - Engine.Time.RealDelta end
            end
            fade(group, 0)
            window:show("lesson", false)
            routines.wait(BETWEEN)
        end
        routines.wait()
    end
end

return lessons
