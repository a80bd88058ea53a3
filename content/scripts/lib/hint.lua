-- Shows lines above the game that disappear by themselves. There are two kinds:
--   important lines  stay until the player has had time to read them. The next important line waits for that. While the hero is
--                    defeated, all of them wait, so that the player reads what to do.
--   brief lines      answer a key or a click. Any other line replaces them.
-- While a line has no room here, it is shown among the messages at the edge instead. This is so for brief lines while an important one
-- is shown, and for all lines while the guardian of a place is awake, because its head is there.
local design = require("design")
local entities = require("entities")
local events = require("events")
local messages = require("messages")
local place = require("place")
local routines = require("routines")
local window = require("window")

-- A line stays for this many seconds at least.
local MIN_TIME = 3
-- The seconds until the player has noticed the line, and the letters that they read in a second from then on.
local NOTICE_TIME, LETTERS_PER_SECOND = 1.5, 14
-- In design units: both margins beside the text together, and both above and below it together.
local HORIZONTAL_MARGINS, VERTICAL_MARGINS = 64, 20
-- In design units: the greatest width of a line, and the part of the window's width that other parts need.
local MAX_WIDTH, RESERVED_WIDTH = 520, 460

-- The window that shows one line.
local HintWindow = window.kind("UI/Windows/hint.prefab")
-- A layer without keys, so that the keys still go to the window below.
HintWindow.layer = "Hints"

-- The functions of this module, which other modules call.
local hint = {}
-- The line that was shown last. It may be closed already.
local current
-- The important texts that wait for their turn.
local waiting = {}
local isPaused = false

local function getReadingTime(text) return math.max(MIN_TIME, NOTICE_TIME + #text / LETTERS_PER_SECOND) end

function HintWindow:onOpened(text, isImportant)
    self.text, self.isImportant = text, isImportant
    self:setText("panel/text", text)
    self.minHeight = self.root.SizeDelta.Y
    self:updateSize()
    self:onEvent(events.RESIZED, function() self:updateSize() end)
    self:run(self.watchGuardian)
    self:run(function()
        while Engine.Screen.IsMinimised do routines.wait() end
        routines.wait(getReadingTime(text))
        self:close()
        HintWindow.showNext()
    end)
end

-- Moves all lines to the messages as soon as a guardian is awake. Until then, updates in each frame whether the line stops clicks.
function HintWindow:watchGuardian()
    while not place.guardianState.isAwake do
        -- In the game, the hero would otherwise walk to what is behind the line. Clicks for other windows, such as the menu, must pass.
        local isInGame = entities.getHero() ~= nil and window.isBaseOnTop()
        self.group.BlocksPointer = isInGame
        routines.wait()
    end
    table.insert(waiting, 1, self.text)
    for _, text in ipairs(waiting) do messages.add(text) end
    waiting = {}
    self:close()
end

-- Makes the panel as large as the text requires.
function HintWindow:updateSize()
    local text = self:getPart("panel/text", Engine.Text)
    local width = math.min(text.PreferredWidth + HORIZONTAL_MARGINS, MAX_WIDTH, design.getWidth() - RESERVED_WIDTH)
    -- The width must be set first, because the text's height depends on it.
    self.root.SizeDelta = Engine.Vector2(width, self.minHeight)
    self.root.SizeDelta = Engine.Vector2(width, math.max(self.minHeight, text.PreferredHeight + VERTICAL_MARGINS))
end

function hint.isShown() return current ~= nil and current.object ~= nil end

-- Returns whether important lines can't be shown now.
local function mustWait()
    local hero = entities.getHero()
    return isPaused or hero ~= nil and entities.isDefeated(hero)
end

function HintWindow.showNext()
    if #waiting > 0 and not hint.isShown() and not mustWait() then current = HintWindow:open(table.remove(waiting, 1), true) end
end

-- Hides the current line. An important one starts from the beginning later.
local function hideCurrent()
    if not hint.isShown() then return end
    if current.isImportant then table.insert(waiting, 1, current.text) end
    current:close()
end

-- Hides all lines while a window such as the menu needs the whole screen, or shows them again.
function hint.setPaused(paused)
    isPaused = paused
    if paused then hideCurrent() else HintWindow.showNext() end
end

-- Returns whether new lines can't be shown at once.
local function isBusy() return isPaused or hint.isShown() and current.isImportant end

local function addToMessages(text, seconds)
    if entities.getHero() then messages.add(text, seconds) end
end

local function replaceCurrent(text, isImportant)
    if current then current:close() end
    current = HintWindow:open(text, isImportant)
end

local function isShownOrWaiting(text)
    for _, other in ipairs(waiting) do
        if other == text then return true end
    end
    return hint.isShown() and current.text == text
end

-- Shows a text that the player must read.
function hint.showImportant(text)
    if place.guardianState.isAwake then
        addToMessages(text)
    elseif not isBusy() and not mustWait() then
        replaceCurrent(text, true)
    elseif not isShownOrWaiting(text) then
        table.insert(waiting, text)
    end
end

-- Shows a text that answers a key or a click. It is of no use a moment later.
function hint.showBrief(text)
    if isBusy() or place.guardianState.isAwake then
        addToMessages(text, getReadingTime(text))
    else
        replaceCurrent(text, false)
    end
end

events.listen(events.ENTITY_DEFEATED, function(id)
    if id == entities.heroId then hideCurrent() end
end)
events.listen(events.ENTITY_REVIVED, function(id)
    if id == entities.heroId then HintWindow.showNext() end
end)
events.listen(events.SCENE_SHOWN, HintWindow.showNext)

return hint
