-- The first steps: one small line at a time says how to walk, look, strike and roll. Once done, each is gone for good.
local beings = require("beings")
local place = require("place")
local routines = require("routines")
local texts = require("texts")
local view = require("view")

local input, prefs = Engine.Input, Engine.Prefs
local RIGHT = 1
-- Among the preferences, with the lesson's name.
local DONE = "learned_"
-- Metres to walk, and degrees to turn the view. More metres or degrees than these in a frame are a leap.
local FAR, ROUND = 4, 25
local LEAP, JERK = 5, 90
-- Seconds before the first one, between two, and in which one comes or goes.
local BEFORE, BETWEEN, FADING = 2.5, 1.2, 0.3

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
        local own = beings.hero()
        return own ~= nil and own.state == state
    end
end

-- In their order: each gives what tells whether it is done.
local LESSONS = {
    { name = "walk", watch = function()
        local function along(axis)
            return sum(function() return beings.hero() and beings.hero()[axis] end, LEAP)
        end
        local x, z = along("x"), along("z")
        return function() return x() + z() > FAR end
    end },
    { name = "look", watch = function()
        local turned = sum(function()
            return input.GetMouseButton(RIGHT) and Engine.Camera.Main.Transform.EulerAngles.Y or nil
        end, JERK)
        return function() return turned() > ROUND end
    end },
    { name = "strike", watch = function() return isIn(beings.STRIKES) end },
    { name = "roll", watch = function() return isIn(beings.ROLLS) end },
}

local lessons = {}

local function isOpen(lesson) return not prefs.Has(DONE .. lesson.name) end

-- The next one. Under the Old Cairn nothing is as urgent as the last.
local function find()
    if place.id == place.HOLLOW then return isOpen(LESSONS[#LESSONS]) and LESSONS[#LESSONS] or nil end
    for _, lesson in ipairs(LESSONS) do
        if isOpen(lesson) then return lesson end
    end
end

local function fade(group, to)
    local from, start = group.Alpha, Engine.Time.RealNow
    while group.Alpha ~= to do
        group.Alpha = from + (to - from) * math.min(1, (Engine.Time.RealNow - start) / FADING)
        routines.wait()
    end
end

-- Keys as they stand on the keyboard, and the mouse with the button that is meant.
local function draw(window, lesson)
    local line = view.at(window:part("lesson"))
    local words = texts.lessons[lesson.name]
    line:write("text", words.text)
    line:show("mouse", words.mouse ~= nil)
    line:show("mouse/left", words.mouse == "left")
    line:show("mouse/right", words.mouse == "right")
    for number = 1, 4 do
        local key = words[number]
        line:show("key" .. number, key ~= nil)
        if key then line:write("key" .. number .. "/label", key) end
    end
end

-- Who does something before he reads of it knows it.
local function watch()
    local watches = {}
    for _, lesson in ipairs(LESSONS) do
        if isOpen(lesson) then watches[lesson] = lesson.watch() end
    end
    while next(watches) do
        routines.wait()
        for lesson, isDone in pairs(watches) do
            if isDone() then
                prefs.Set(DONE .. lesson.name, 1)
                watches[lesson] = nil
            end
        end
    end
end

-- For a window with the part "lesson", within a routine.
function lessons.give(window)
    window:run(watch)
    local group = window:part("lesson", Engine.CanvasGroup)
    routines.wait(BEFORE)
    -- Fingers have a stick and buttons that say it themselves.
    local function isTouched() return window:part("touch").SceneObject.ActiveSelf end
    local lesson = find()
    while lesson and not isTouched() do
        draw(window, lesson)
        window:show("lesson", true)
        fade(group, 1)
        while isOpen(lesson) and not isTouched() do routines.wait() end
        fade(group, 0)
        window:show("lesson", false)
        routines.wait(BETWEEN)
        lesson = find()
    end
end

return lessons
