-- What has been said and found lately, on a dark ground that hides the names behind it, and the line in which the player writes.
local chat = require("play.chat")
local controls = require("play.controls")
local design = require("design")
local events = require("events")
local hero = require("play.hero")
local messages = require("messages")
local pointer = require("pointer")
local routines = require("routines")
local texts = require("texts")
local window = require("window")

local input, key = Engine.Input, Engine.Key
-- By how much the messages make room for the line.
local ROOM = 46
local LETTERS = 15
-- How much wider and higher than its text the ground is.
local WIDER, HIGHER = 20, 12

local view = {}
view.__index = view
-- What a player was writing as his hero went elsewhere ("text"), and for whom ("to"), by the hero's name.
local drafts = {}

local function nameOfHero() return Kestrun.KxLuaHelper.GetConnectParam().rolename or "" end

-- For a window with the parts "messages" and "say".
function view.at(owner)
    owner:part("messages/lines/pictures", Kestrun.UI.KxSpriteGraphic).spriteAsset = Kestrun.UI.SpriteAsset("UI/Skin/icons.png")
    local made = setmetatable({ window = owner, field = owner:part("say", Engine.InputField) }, view)
    made.lines = owner:part("messages/lines", Kestrun.UI.KxLinkText)
    owner:listen(made.lines.onlinkClick, function(name) made:write(name) end)
    local function settle() made.lines.FontSize = design.letters(LETTERS) end
    owner:on(events.RESIZED, settle)
    settle()
    local draft = drafts[nameOfHero()] or { text = "" }
    made.field.Value, made.to = draft.text, draft.to
    drafts = {}
    owner:atEnd(function()
        if made.sent then made:takeBack(made.sent) end
        drafts = { [nameOfHero()] = { text = made.field.Value, to = made.to } }
    end)
    return made
end

-- Each frame: the text is measured anew when it is first drawn in another size.
function view:cover()
    local wide, high = self.lines.PreferredWidth, self.lines.PreferredHeight
    if wide == self.wide and high == self.high then return end
    self.wide, self.high = wide, high
    self.window:show("messages/ground", self.lines.Value ~= "")
    local room = self.lines.Rect.Rect
    self.window:part("messages/ground").SizeDelta = Engine.Vector2(
        math.min(wide, room.Width) + WIDER, math.min(high, room.Height) + HIGHER)
end

-- Each frame.
function view:step()
    messages.step()
    if self.version ~= messages.version then
        self.version = messages.version
        local lines = {}
        for place, message in ipairs(messages.all) do lines[place] = message.text end
        self.lines.Value = table.concat(lines, "\n")
    end
    self:cover()
end

function view:isWriting() return self.field.SceneObject.ActiveSelf end

function view:show(isWriting)
    if isWriting ~= self:isWriting() then
        local rect = self.window:part("messages")
        rect.AnchoredPosition = rect.AnchoredPosition + Engine.Vector2(0, isWriting and ROOM or -ROOM)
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

-- Another window takes the keys. What he has begun to write stays for the next time.
function view:rest() self:show(false) end

function view:takeBack(message)
    local since = self.field.Value
    self.field.Value, self.to = since == "" and message.text or message.text .. " " .. since, message.to
end

-- What the server hasn't taken, or hasn't answered when the connection is lost, is in the line again. That opens, unless he leads his
-- hero by now.
function view:send()
    local message = { text = self.field.Value:match("^%s*(.-)%s*$"), to = self.to }
    self.field.Value = ""
    self:show(false)
    if message.text == "" then return end
    self.sent = message
    chat.say(message.text, message.to, function(reply)
        if self.sent == message then self.sent = nil end
        if (reply.retcode or 0) == 0 or not self.window.object then return end
        self:takeBack(message)
        if window.isFree() and not hero.isSteered() then self:write() end
    end)
end

-- While the player writes.
function view:hearKeys()
    if input.GetKeyDown(key.Enter) then
        -- What was typed in the same frame is in the field with the next one.
        self.window:run(function()
            if input.Typed ~= "" then routines.wait() end
            self:send()
        end)
    elseif input.GetKeyDown(key.Escape) then
        self.field.Value = ""
        self:show(false)
    elseif not self.field.IsFocused and not pointer.isPressing() then
        -- Not before a click has found the name that it meant.
        self:show(false)
    end
end

return view
