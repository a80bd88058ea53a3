-- Shows the latest messages in the game, and the field in which the player writes. While the player is writing, earlier messages are
-- visible, too. The messages themselves are in the module "messages".
local chat = require("play.chat")
local controls = require("play.controls")
local design = require("design")
local events = require("events")
local hero = require("play.hero")
local letterCount = require("ui.letterCount")
local messages = require("messages")
local pointer = require("pointer")
local texts = require("texts")
local window = require("window")

local input, key = Engine.Input, Engine.Key
-- All sizes are in design units.
-- The messages move up by this height to make room for the field.
local FIELD_HEIGHT = 46
-- The distance between the messages and another window below them.
local WINDOW_DISTANCE = 16
-- The greatest height of the messages, usually and while the player is writing.
local MAX_HEIGHT, MAX_HEIGHT_WRITING = 250, 360
-- The greatest and the smallest width. Within these limits, the messages end this far from the middle of the window, where the hero is.
local MAX_WIDTH, MIN_WIDTH, MIDDLE_DISTANCE = 436, 260, 230
local MESSAGE_FONT_SIZE, FIELD_FONT_SIZE = 15, 16
-- The margin at the beginning of the field, and the gap between the name of the receiver and the player's text.
local FIELD_MARGIN, RECEIVER_GAP = 16, 6
-- How much larger than the text its background is.
local BACKGROUND_EXTRA_WIDTH, BACKGROUND_EXTRA_HEIGHT = 20, 12

local messageBox = {}
messageBox.__index = messageBox
-- The text that a player hasn't sent yet when the hero goes to another scene, by the hero's name. "to" is the name of the receiver, or
-- nil for all players.
local drafts = {}
-- The messages that the server hasn't confirmed yet, the oldest one first.
local unconfirmed = {}
-- The box of the current scene.
local current

local function getHeroName() return Kestrun.KxLuaHelper.GetConnectParam().rolename or "" end

local function removeUnconfirmed(message)
    for index, other in ipairs(unconfirmed) do
        if other == message then table.remove(unconfirmed, index) end
    end
end

-- Creates the box in a window with the parts "messages" and "say".
function messageBox.new(owner)
    owner:getPart("messages/lines/pictures", Kestrun.UI.KxSpriteGraphic).spriteAsset = Kestrun.UI.SpriteAsset("UI/Skin/icons.png")
    local self = setmetatable({ window = owner, field = owner:getPart("say", Engine.InputField) }, messageBox)
    self.lines = owner:getPart("messages/lines", Kestrun.UI.KxLinkText)
    -- The names of players are links.
    owner:listen(self.lines.onlinkClick, function(name)
        if window.isBaseOnTop() then self:startWriting(name) end
    end)
    -- A click on the background takes the focus from the field. Give it back, so that the player can go on writing.
    owner:listen(Kestrun.UIEventTrigger.Get(owner:getPart("messages/ground").SceneObject).onDown, function()
        if self:isWriting() then self.field:Focus() end
    end)
    owner:onEvent(events.RESIZED, function() self:updateSizes() end)
    self:updateSizes()

    local draft = drafts[getHeroName()] or { text = "" }
    self.field.Value, self.to = draft.text, draft.to
    letterCount.bind(owner, "say")
    drafts = {}
    owner:onClose(function()
        drafts = { [getHeroName()] = { text = self.field.Value, to = self.to } }
        if current == self then current = nil end
    end)
    current = self
    return self
end

function messageBox:updateSizes()
    self.lines.FontSize = design.getFontSize(MESSAGE_FONT_SIZE)
    self.field.TextView.FontSize = design.getFontSize(FIELD_FONT_SIZE)
    local rect = self.window:getPart("messages")
    local width = math.max(MIN_WIDTH, math.min(design.getWidth() / 2 - MIDDLE_DISTANCE, MAX_WIDTH))
    rect.SizeDelta = Engine.Vector2(width, rect.SizeDelta.Y)
    self.textWidth = nil
    self:updateReceiver()
end

-- Shows in front of the player's text who will read it, if that is only one player.
function messageBox:updateReceiver()
    local receiver = self.window:getPart("say/receiver", Engine.Text)
    receiver.FontSize = design.getFontSize(FIELD_FONT_SIZE)
    receiver.Value = self.to and texts.sayTo:format(self.to) or ""
    self.window:setVisible("say/receiver", self.to ~= nil)
    self.window:setText("say/hint", self.to and "" or texts.sayHint)
    local left = self.to and FIELD_MARGIN + receiver.PreferredWidth + RECEIVER_GAP or FIELD_MARGIN
    local textRect = self.field.TextView.Rect
    textRect.OffsetMin = Engine.Vector2(left, textRect.OffsetMin.Y)
end

-- Makes the background as large as the text. The text's size can change when it is drawn for the first time with another font size. Then
-- another number of lines may fit, so they are updated again.
function messageBox:updateBackground()
    local width, height = self.lines.PreferredWidth, self.lines.PreferredHeight
    if width == self.textWidth and height == self.textHeight then return end
    self.textWidth, self.textHeight, self.version = width, height, nil
    self.window:setVisible("messages/ground", self.lines.Value ~= "")
    local area = self.lines.Rect.Rect
    self.window:getPart("messages/ground").SizeDelta = Engine.Vector2(
        math.min(width, area.Width) + BACKGROUND_EXTRA_WIDTH, math.min(height, area.Height) + BACKGROUND_EXTRA_HEIGHT)
end

-- Shows the messages if they have changed. The earliest ones are left out until the text fits.
function messageBox:updateLines()
    local isWriting = self:isWriting()
    if self.version == messages.version and self.wasWriting == isWriting then return end
    self.version, self.wasWriting = messages.version, isWriting
    local lines, maxHeight = messages.getTexts(isWriting), isWriting and MAX_HEIGHT_WRITING or MAX_HEIGHT
    self.lines.Value = table.concat(lines, "\n")
    while self.lines.PreferredHeight > maxHeight and #lines > 1 do
        table.remove(lines, 1)
        self.lines.Value = table.concat(lines, "\n")
    end
end

-- Called in each frame, with whether the player can read the messages.
function messageBox:step(isReadable)
    if isReadable then messages.step() end
    self:updateLines()
    self:updateBackground()
end

function messageBox:isWriting() return self.field.SceneObject.ActiveSelf end

-- Shows or hides the field.
function messageBox:setWriting(isWriting)
    if isWriting ~= self:isWriting() then
        local rect = self.window:getPart("messages")
        rect.AnchoredPosition = rect.AnchoredPosition + Engine.Vector2(0, isWriting and FIELD_HEIGHT or -FIELD_HEIGHT)
        rect.SizeDelta = Engine.Vector2(rect.SizeDelta.X, isWriting and MAX_HEIGHT_WRITING or MAX_HEIGHT)
    end
    self.window:setVisible("say", isWriting)
end

-- Opens the field for a message to one player, or to all without a name. An unfinished message keeps its text, and also its receiver if
-- there is no new one.
function messageBox:startWriting(to)
    controls.release()
    local isUnfinished = self.field.Value ~= ""
    self.to = to or isUnfinished and self.to or nil
    self:setWriting(true)
    self:updateReceiver()
    self.field:Focus()
end

-- Moves the messages above a low window. The argument is the height of that window, or 0 to move them back.
function messageBox:moveAbove(height)
    local rect = self.window:getPart("messages")
    local normalPosition = rect.AnchoredPosition - Engine.Vector2(0, self.offset or 0)
    self.offset = height > 0 and math.max(0, height + WINDOW_DISTANCE - normalPosition.Y) or 0
    rect.AnchoredPosition = normalPosition + Engine.Vector2(0, self.offset)
end

-- Closes the field. An unfinished message is kept for the next time.
function messageBox:stopWriting() self:setWriting(false) end

-- Puts a message that the server hasn't accepted back into the field, before the text that the player has written since. Also opens the
-- field, except if the player is moving the hero.
local function restore(message)
    local draft = current and { text = current.field.Value, to = current.to } or drafts[message.heroName] or { text = "" }
    local text, to = message.text, message.to
    if draft.text ~= "" then
        -- If one of the two texts is private, the whole text must stay private. Texts to two different players can't be joined.
        if to and draft.to and to ~= draft.to then return end
        text, to = text .. " " .. draft.text, to or draft.to
    end
    if not current then
        drafts[message.heroName] = { text = text, to = to }
        return
    end
    current.field.Value, current.to = text, to
    if window.isBaseOnTop() and not hero.isSteered() then current:startWriting() end
end

function messageBox:send()
    local text = self.field.Value:match("^%s*(.-)%s*$")
    local message = { text = text, to = self.to, heroName = getHeroName() }
    if not letterCount.check(text) then return end
    self.field.Value = ""
    self:setWriting(false)
    if text == "" then return end
    table.insert(unconfirmed, message)
    chat.say(text, message.to, function(reply)
        removeUnconfirmed(message)
        if (reply.retcode or 0) ~= 0 then restore(message) end
    end)
end

-- If the connection is lost, the server will never confirm the latest messages.
local function restoreAll()
    local lost = unconfirmed
    unconfirmed = {}
    for index = #lost, 1, -1 do restore(lost[index]) end
end

events.listen(events.NET_ERROR, restoreAll)
events.listen(events.LOGIN_WINDOW, restoreAll)

-- Called in each frame while the player is writing.
function messageBox:handleKeys()
    if input.GetKeyDown(key.Enter) then
        self:send()
    elseif input.GetKeyDown(key.Escape) then
        self.field.Value = ""
        self:setWriting(false)
    elseif not self.field.IsFocused and not pointer.isPressed() then
        -- The field closes after a click elsewhere. It must not close before the button is released, because the click can be meant for a
        -- name in the messages, which would move.
        self:setWriting(false)
    end
end

return messageBox
