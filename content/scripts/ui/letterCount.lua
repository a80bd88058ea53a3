-- Shows beside a field how many letters still fit into a message, when only few are left. The player can type more than that, but can't
-- send the message then.
local sounds = require("sounds")
local texts = require("texts")

-- The greatest length that the server accepts.
local MAX_LENGTH = 120
-- The number appears when at most this many letters are left.
local SHOWN_FROM = 20
-- In design units: the margin at the end of the field, and the gap between the player's text and the number.
local MARGIN, GAP = 16, 12
local NORMAL_COLOR, WARNING_COLOR = Engine.Color(0.95, 0.9, 0.78, 0.7), Engine.Color(0.94, 0.54, 0.48, 1)

local letterCount = {}

-- The server counts rare letters twice: those that take four bytes.
local function getRemaining(text)
    local _, rareLetters = text:gsub("[\240-\247]", "")
    return MAX_LENGTH - utf8.len(text) - rareLetters
end

-- Gives the player's text the whole field, or leaves room for the number at the end.
local function updateTextArea(field, count, isCountShown)
    local rect = field.TextView.Rect
    local reserved = isCountShown and MARGIN + count.PreferredWidth + GAP or MARGIN
    rect.OffsetMax = Engine.Vector2(-reserved, rect.OffsetMax.Y)
end

-- Shows the number for a field of a window. The field needs a part "count".
function letterCount.bind(window, path)
    local field, count = window:getPart(path, Engine.InputField), window:getPart(path .. "/count", Engine.Text)
    local function update(text)
        local remaining = getRemaining(text)
        local isTooLong, isShown = remaining < 0, remaining <= SHOWN_FROM
        local label = isTooLong and texts.lettersOver or texts.lettersLeft
        count.Value = label:format(math.abs(remaining))
        count.Color = isTooLong and WARNING_COLOR or NORMAL_COLOR
        count.SceneObject:SetActive(isShown)
        updateTextArea(field, count, isShown)
    end
    window:listen(field.Changed, update)
    update(field.Value)
end

-- Returns whether a message can be sent. If it is too long, this also plays a sound.
function letterCount.check(text)
    if getRemaining(text) >= 0 then return true end
    sounds.play("error")
    return false
end

return letterCount
