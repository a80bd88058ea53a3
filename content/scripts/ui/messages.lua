-- What has been said and found lately, on a dark ground that hides the names behind it, and the line in which the player writes.
-- While he does, he sees earlier messages, too.
local chat = require("play.chat")
local controls = require("play.controls")
local design = require("design")
local events = require("events")
local hero = require("play.hero")
local letters = require("ui.letterCount")
local messages = require("messages")
local pointer = require("pointer")
local texts = require("texts")
local window = require("window")

local input, key = Engine.Input, Engine.Key
-- By how much the messages make room for the line.
local ROOM = 46
-- How far they stay above another window.
local ABOVE = 16
-- How high they can be, and while he writes.
local USUAL, WRITING = 250, 360
-- How wide they are where there is room, and at least; and how far from the window's middle they end, where the hero stands with what
-- shows him the way.
local WIDE, NARROW, HERO = 436, 260, 230
-- Of the messages' letters, and of those that he writes.
local LETTERS, WRITTEN = 15, 16
-- How much wider and higher than its text the ground is.
local WIDER, HIGHER = 20, 12

local view = {}
view.__index = view
-- What a player was writing as his hero went elsewhere ("text"), and for whom ("to"), by the hero's name.
local drafts = {}
-- Those that the server hasn't answered yet, in their order. Its answer finds the player wherever he is by then.
local sent = {}
-- Where he writes now.
local current

local function nameOfHero() return Kestrun.KxLuaHelper.GetConnectParam().rolename or "" end

local function forget(message)
    for place, other in ipairs(sent) do
        if other == message then table.remove(sent, place) end
    end
end

-- For a window with the parts "messages" and "say".
function view.at(owner)
    owner:part("messages/lines/pictures", Kestrun.UI.KxSpriteGraphic).spriteAsset = Kestrun.UI.SpriteAsset("UI/Skin/icons.png")
    local made = setmetatable({ window = owner, field = owner:part("say", Engine.InputField) }, view)
    made.lines = owner:part("messages/lines", Kestrun.UI.KxLinkText)
    owner:listen(made.lines.onlinkClick, function(name)
        if window.isBaseOnTop() then made:write(name) end
    end)
    local function settle()
        local rect = owner:part("messages")
        made.lines.FontSize, made.field.TextView.FontSize = design.getFontSize(LETTERS), design.getFontSize(WRITTEN)
        rect.SizeDelta = Engine.Vector2(math.max(NARROW, math.min(design.getWidth() / 2 - HERO, WIDE)), rect.SizeDelta.Y)
        made.wide = nil
    end
    owner:on(events.RESIZED, settle)
    settle()
    local draft = drafts[nameOfHero()] or { text = "" }
    made.field.Value, made.to = draft.text, draft.to
    letters.watch(owner, "say")
    drafts = {}
    owner:atEnd(function()
        drafts = { [nameOfHero()] = { text = made.field.Value, to = made.to } }
        if current == made then current = nil end
    end)
    current = made
    return made
end

-- Each frame: the text is measured anew when it is first drawn in another size. More lines may have room then, or fewer.
function view:cover()
    local wide, high = self.lines.PreferredWidth, self.lines.PreferredHeight
    if wide == self.wide and high == self.high then return end
    self.wide, self.high, self.version = wide, high, nil
    self.window:show("messages/ground", self.lines.Value ~= "")
    local room = self.lines.Rect.Rect
    self.window:part("messages/ground").SizeDelta = Engine.Vector2(
        math.min(wide, room.Width) + WIDER, math.min(high, room.Height) + HIGHER)
end

-- The earlier ones as far as there is room.
function view:fill()
    local isWriting = self:isWriting()
    if self.version == messages.version and self.isFull == isWriting then return end
    self.version, self.isFull = messages.version, isWriting
    local lines = messages.getTexts(isWriting)
    repeat
        self.lines.Value = table.concat(lines, "\n")
    until self.lines.PreferredHeight <= (isWriting and WRITING or USUAL) or #lines == 1 or not table.remove(lines, 1)
end

-- Each frame; whether the player sees them.
function view:step(areSeen)
    if areSeen then messages.step() end
    self:fill()
    self:cover()
end

function view:isWriting() return self.field.SceneObject.ActiveSelf end

function view:show(isWriting)
    if isWriting ~= self:isWriting() then
        local rect = self.window:part("messages")
        rect.AnchoredPosition = rect.AnchoredPosition + Engine.Vector2(0, isWriting and ROOM or -ROOM)
        rect.SizeDelta = Engine.Vector2(rect.SizeDelta.X, isWriting and WRITING or USUAL)
    end
    self.window:show("say", isWriting)
end

-- To all who are there, or to one of them by his name. What he has begun to write stays.
function view:write(to)
    controls.release()
    self.to = to or self.field.Value ~= "" and self.to or nil
    self:show(true)
    self.window:write("say/hint", self.to and texts.sayToHint:format(self.to) or texts.sayHint)
    self.field:Focus()
end

-- Above what reaches so high, and back with 0.
function view:raise(top)
    local rect = self.window:part("messages")
    local place = rect.AnchoredPosition - Engine.Vector2(0, self.raised or 0)
    self.raised = top > 0 and math.max(0, top + ABOVE - place.Y) or 0
    rect.AnchoredPosition = place + Engine.Vector2(0, self.raised)
end

-- Another window takes the keys. What he has begun to write stays for the next time.
function view:rest() self:show(false) end

-- What the server hasn't taken is in the line again, before what he has written since. That opens, unless he leads his hero by now.
local function takeBack(message)
    local draft = drafts[message.by] or { text = "" }
    local since = current and current.field.Value or draft.text
    local text = since == "" and message.text or message.text .. " " .. since
    if not current then
        drafts[message.by] = { text = text, to = message.to }
        return
    end
    current.field.Value, current.to = text, message.to
    if window.isBaseOnTop() and not hero.isSteered() then current:write() end
end

function view:send()
    local message = { text = self.field.Value:match("^%s*(.-)%s*$"), to = self.to, by = nameOfHero() }
    if not letters.fit(message.text) then return end
    self.field.Value = ""
    self:show(false)
    if message.text == "" then return end
    table.insert(sent, message)
    chat.say(message.text, message.to, function(reply)
        forget(message)
        if (reply.retcode or 0) ~= 0 then takeBack(message) end
    end)
end

-- The connection is lost: whatever the server hasn't answered by now it never will.
local function takeAllBack()
    local lost = sent
    sent = {}
    for place = #lost, 1, -1 do takeBack(lost[place]) end
end

events.listen(events.NET_ERROR, takeAllBack)
events.listen(events.LOGIN_WINDOW, takeAllBack)

-- While the player writes.
function view:hearKeys()
    if input.GetKeyDown(key.Enter) then
        self:send()
    elseif input.GetKeyDown(key.Escape) then
        self.field.Value = ""
        self:show(false)
    elseif not self.field.IsFocused and not pointer.isPressed() then
        -- Not before a click has found the name that it meant.
        self:show(false)
    end
end

return view
