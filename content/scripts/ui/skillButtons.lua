-- The buttons of the hero's skills. While one rests, a shade runs round it and goes with its last second. The one to which the
-- player moves the mouse, or on which a finger stays, is explained right above them, in as little room.
local controls = require("play.controls")
local hero = require("play.hero")
local texts = require("texts")

local COUNT = 4
-- Seconds until one is explained: nobody wants that who only strikes or passes.
local PAUSE = 0.35
-- Beside the explanation together, above and below its text together, and how wide it is at most.
local MARGINS, BORDER, WIDEST = 28, 42, 300

local skills = {}
skills.__index = skills

-- "path" is that of a part with buttons named 1 to 4, made from "UI/Parts/skill.prefab"; "about" that of the explanation.
function skills.at(window, path, about)
    local made = setmetatable({ window = window, buttons = {}, about = about }, skills)
    for number = 1, COUNT do
        local button = ("%s/%d"):format(path, number)
        made.buttons[number] = { path = button, shade = window:part(button .. "/shade", Engine.Image), skill = false }
        window:write(button .. "/key", tostring(number))
        local trigger = Kestrun.UIEventTrigger.Get(window:part(button).SceneObject)
        window:listen(trigger.onDown, function()
            made.held = number
            controls.pressKey(Engine.Key["D" .. number])
        end)
        window:listen(trigger.onUp, function() made.held = nil end)
        window:listen(trigger.onEnter, function() made.below = number end)
        window:listen(trigger.onExit, function() made.below, made.pointed = nil, nil end)
    end
    return made
end

-- Each frame.
function skills:step()
    for number, button in ipairs(self.buttons) do self:show(button, hero.getSkill(number)) end
    self:follow()
    self:explain(self.held or self.pointed)
end

-- A button that comes back below a mouse that rests there isn't meant.
function skills:follow()
    local place = Engine.Input.MousePosition
    if place.X ~= self.x or place.Y ~= self.y then self.x, self.y, self.pointed = place.X, place.Y, self.below end
end

-- Nobody tells a hidden button that the pointer has left it.
function skills:leave() self.held, self.below, self.pointed = nil, nil, nil end

function skills:explain(number)
    local now = Engine.Time.RealNow
    if number ~= self.number then self.number, self.since = number, now end
    local skill = number and now - self.since >= PAUSE and self.buttons[number].skill or nil
    if skill == self.explained then return end
    self.explained = skill
    self.window:show(self.about, skill ~= nil)
    if not skill then return end
    local name, text = self.about .. "/name", self.about .. "/text"
    -- The packer sees to it that all with a picture have theirs.
    local words = texts.skills[skill.id] or { skill.name, "" }
    self.window:write(name, words[1])
    self.window:write(text, words[2])
    local lines, panel = self.window:part(text, Engine.Text), self.window:part(self.about)
    local wide = math.max(self.window:part(name, Engine.Text).PreferredWidth, lines.PreferredWidth) + MARGINS
    panel.SizeDelta = Engine.Vector2(math.min(wide, WIDEST), 0)
    -- How high they are depends on how wide they may be.
    panel.SizeDelta = Engine.Vector2(panel.SizeDelta.X, lines.PreferredHeight + BORDER)
end

function skills:show(button, skill)
    if button.skill ~= skill then
        button.skill, button.seconds = skill, nil
        local icon = skill and skill.icon
        self.window:show(button.path .. "/icon", icon ~= nil)
        if icon then self.window:draw(button.path .. "/icon", icon, "icons") end
    end
    local left = hero.getCooldown(skill)
    if left > 0 then button.shade.FillAmount = left / skill.rests end
    local seconds = math.ceil(left)
    if seconds == button.seconds then return end
    button.seconds = seconds
    self.window:show(button.path .. "/shade", seconds > 0)
    self.window:write(button.path .. "/seconds", seconds > 0 and tostring(seconds) or "")
end

return skills
