-- The buttons for the hero's skills. A shade covers a button until its skill can be used again. If the mouse rests on a button, or a
-- finger stays on it, an explanation appears above the buttons.
local controls = require("play.controls")
local hero = require("play.hero")
local texts = require("texts")

local COUNT = 4
-- Seconds until the explanation appears. A quick click must not show it.
local EXPLANATION_DELAY = 0.35
-- The explanation is larger than its text by this width and height, and has a greatest width. All are in design units.
local EXTRA_WIDTH, EXTRA_HEIGHT, MAX_WIDTH = 28, 42, 300

local skillButtons = {}
skillButtons.__index = skillButtons

-- Creates the buttons in a part of a window. It has buttons named 1 to 4, made from "UI/Parts/skill.prefab". The second path is that of
-- the part for the explanation.
function skillButtons.new(window, path, explanationPath)
    -- The fields "held", "hovered" and "pointed" contain the number of a button, or nil: which one the player holds, which one is under
    -- the pointer, and on which one the player has moved the mouse.
    local self = setmetatable({ window = window, buttons = {}, explanationPath = explanationPath }, skillButtons)
    for number = 1, COUNT do
        local buttonPath = ("%s/%d"):format(path, number)
        -- "skill" is false until the first update, so that this can hide the icon.
        self.buttons[number] = { path = buttonPath, shade = window:getPart(buttonPath .. "/shade", Engine.Image), skill = false }
        window:setText(buttonPath .. "/key", tostring(number))
        local trigger = Kestrun.UIEventTrigger.Get(window:getPart(buttonPath).SceneObject)
        window:listen(trigger.onDown, function()
            self.held = number
            controls.pressKey(Engine.Key["D" .. number])
        end)
        window:listen(trigger.onUp, function() self.held = nil end)
        window:listen(trigger.onEnter, function() self.hovered = number end)
        window:listen(trigger.onExit, function() self.hovered, self.pointed = nil, nil end)
    end
    return self
end

-- Called in each frame.
function skillButtons:step()
    for number, button in ipairs(self.buttons) do self:updateButton(button, hero.getSkill(number)) end
    self:updatePointed()
    self:updateExplanation(self.held or self.pointed)
end

-- Only a mouse that moves can point at a button. Otherwise a button that appears under the mouse would be explained.
function skillButtons:updatePointed()
    local position = Engine.Input.MousePosition
    if position.X == self.mouseX and position.Y == self.mouseY then return end
    self.mouseX, self.mouseY, self.pointed = position.X, position.Y, self.hovered
end

-- Called when the buttons are hidden, because hidden buttons get no events.
function skillButtons:releaseAll() self.held, self.hovered, self.pointed = nil, nil, nil end

-- Explains the skill of a button after a short delay, or hides the explanation with nil.
function skillButtons:updateExplanation(number)
    local now = Engine.Time.RealNow
    if number ~= self.explainedNumber then self.explainedNumber, self.startTime = number, now end
    local skill = number and now - self.startTime >= EXPLANATION_DELAY and self.buttons[number].skill or nil
    if skill == self.explainedSkill then return end
    self.explainedSkill = skill
    self.window:setVisible(self.explanationPath, skill ~= nil)
    if skill then self:explain(skill) end
end

function skillButtons:explain(skill)
    local namePath, textPath = self.explanationPath .. "/name", self.explanationPath .. "/text"
    -- The packer checks that all skills with an icon have texts.
    local name, text = table.unpack(texts.skills[skill.id] or { skill.name, "" })
    self.window:setText(namePath, name)
    self.window:setText(textPath, text)

    local nameLabel, textLabel = self.window:getPart(namePath, Engine.Text), self.window:getPart(textPath, Engine.Text)
    local panel = self.window:getPart(self.explanationPath)
    local width = math.min(math.max(nameLabel.PreferredWidth, textLabel.PreferredWidth) + EXTRA_WIDTH, MAX_WIDTH)
    -- The width must be set first, because the text's height depends on it.
    panel.SizeDelta = Engine.Vector2(width, 0)
    panel.SizeDelta = Engine.Vector2(width, textLabel.PreferredHeight + EXTRA_HEIGHT)
end

-- Shows a skill on a button, with the seconds until it can be used again.
function skillButtons:updateButton(button, skill)
    if button.skill ~= skill then
        button.skill, button.seconds = skill, nil
        local icon = skill and skill.icon
        self.window:setVisible(button.path .. "/icon", icon ~= nil)
        if icon then self.window:setSprite(button.path .. "/icon", icon, "icons") end
    end
    local remaining = hero.getCooldown(skill)
    if remaining > 0 then button.shade.FillAmount = remaining / skill.cooldown end
    local seconds = math.ceil(remaining)
    if seconds == button.seconds then return end
    button.seconds = seconds
    self.window:setVisible(button.path .. "/shade", seconds > 0)
    self.window:setText(button.path .. "/seconds", seconds > 0 and tostring(seconds) or "")
end

return skillButtons
