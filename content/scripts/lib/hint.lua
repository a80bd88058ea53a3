-- Lines that pass by themselves. What the player has to read stays until he has, and the next such line waits for that. A lesser
-- one gives way: to any other, and to the edge of the game while something more important stands here. That is also the head of whoever
-- guards the place, once he has got up.
local entities = require("entities")
local design = require("design")
local events = require("events")
local messages = require("messages")
local place = require("place")
local routines = require("routines")
local window = require("window")

-- Seconds for a short line, and letters that one reads in a second once one has seen that they are there.
local LEAST, SEEING, LETTERS = 3, 1.5, 14
-- Beside the text, together; how wide a line can be, and how much of the window belongs to what else stands there.
local MARGINS, WIDEST, OTHERS = 64, 520, 460
-- Above and below the lines.
local BORDER = 20

local Hint = window.kind("UI/Windows/hint.prefab")
-- The keys stay with the window below.
Hint.layer = "Hints"

local hint = {}
-- What stands there, the texts that wait, and whether they have to for as long as a window needs the whole game's room.
local shown, waiting, isResting = nil, {}, false

local function reading(text) return math.max(LEAST, SEEING + #text / LETTERS) end

function Hint:opened(text, isTale)
    self.text, self.isTale = text, isTale
    self:write("panel/text", text)
    self.least = self.root.SizeDelta.Y
    self:settle()
    self:on(events.RESIZED, function() self:settle() end)
    self:run(self.cover)
    self:run(function()
        while Engine.Screen.IsMinimised do routines.wait() end
        routines.wait(reading(text))
        self:close()
        Hint.goOn()
    end)
end

-- A click on it isn't meant for the world behind it, but may be for a window.
function Hint:cover()
    while not place.guardianState.isUp do
        self.group.BlocksPointer = entities.getHero() ~= nil and window.isBaseOnTop()
        routines.wait()
    end
    table.insert(waiting, 1, self.text)
    for _, text in ipairs(waiting) do messages.add(text) end
    waiting = {}
    self:close()
end

-- As large as the text wants it.
function Hint:settle()
    local lines = self:part("panel/text", Engine.Text)
    local wide = math.min(lines.PreferredWidth + MARGINS, WIDEST, design.getWidth() - OTHERS)
    self.root.SizeDelta = Engine.Vector2(wide, self.least)
    -- How high they are depends on how wide they may be.
    self.root.SizeDelta = Engine.Vector2(wide, math.max(self.least, lines.PreferredHeight + BORDER))
end

function hint.isShown() return shown ~= nil and shown.object ~= nil end

-- The next one that waits.
function Hint.goOn()
    if #waiting > 0 and not isResting then shown = Hint:open(table.remove(waiting, 1), true) end
end

-- For a window such as the menu, on which no line can lie. What the player hadn't read yet he reads afterwards.
function hint.setPaused(rests)
    isResting = rests
    if rests and hint.isShown() then
        if shown.isTale then table.insert(waiting, 1, shown.text) end
        shown:close()
    elseif not hint.isShown() then
        Hint.goOn()
    end
end

local function isTelling() return isResting or hint.isShown() and shown.isTale end

-- At the edge, where he finds it among the messages.
local function note(text, seconds)
    if entities.getHero() then messages.add(text, seconds) end
end

local function open(text, isTale)
    if shown then shown:close() end
    shown = Hint:open(text, isTale)
end

local function isTold(text)
    for _, other in ipairs(waiting) do
        if other == text then return true end
    end
    return hint.isShown() and shown.text == text
end

-- What the player has to read.
function hint.showImportant(text)
    if place.guardianState.isUp then
        note(text)
    elseif not isTelling() then
        open(text, true)
    elseif not isTold(text) then
        table.insert(waiting, text)
    end
end

-- What answers a press, and is worth little a moment later.
function hint.showBrief(text)
    if isTelling() or place.guardianState.isUp then note(text, reading(text)) else open(text, false) end
end

-- Who has fallen wants nothing of what he pressed before.
events.listen(events.ENTITY_DEFEATED, function(id)
    if id == entities.heroId and hint.isShown() and not shown.isTale then shown:close() end
end)

return hint
