-- The buttons of the hero's skills. While one rests, a shade runs round it and goes with its last second.
local controls = require("play.controls")
local hero = require("play.hero")

local COUNT = 4

local skills = {}
skills.__index = skills

-- "path" is that of a part with buttons named 1 to 4, made from "UI/Parts/skill.prefab".
function skills.at(window, path)
    local made = setmetatable({ window = window, buttons = {} }, skills)
    for number = 1, COUNT do
        local button = ("%s/%d"):format(path, number)
        made.buttons[number] = { path = button, shade = window:part(button .. "/shade", Engine.Image), skill = false }
        window:write(button .. "/key", tostring(number))
        window:listen(Kestrun.UIEventTrigger.Get(window:part(button).SceneObject).onDown, function()
            controls.press(Engine.Key["D" .. number])
        end)
    end
    return made
end

-- Each frame.
function skills:step()
    for number, button in ipairs(self.buttons) do self:show(button, hero.skill(number)) end
end

function skills:show(button, skill)
    if button.skill ~= skill then
        button.skill, button.seconds = skill, nil
        self.window:show(button.path .. "/icon", skill ~= nil)
        if skill then self.window:draw(button.path .. "/icon", skill.icon, "icons") end
    end
    local left = hero.rest(skill)
    if left > 0 then button.shade.FillAmount = left / skill.rests end
    local seconds = math.ceil(left)
    if seconds == button.seconds then return end
    button.seconds = seconds
    self.window:show(button.path .. "/shade", seconds > 0)
    self.window:write(button.path .. "/seconds", seconds > 0 and tostring(seconds) or "")
end

return skills
