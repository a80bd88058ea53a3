-- The buttons of the hero's skills. While one rests, a shade runs round it and goes with its last second.
local controls = require("play.controls")
local hero = require("play.hero")

local COUNT = 4

local skills = {}
skills.__index = skills

-- "path" is that of a part with buttons named 1 to 4, made from "UI/Parts/skill.prefab".
function skills.at(window, path)
    local made = setmetatable({ window = window, path = path, written = {} }, skills)
    for number = 1, COUNT do
        local button = made:part(number)
        window:write(button .. "/key", tostring(number))
        window:listen(Kestrun.UIEventTrigger.Get(window:part(button).SceneObject).onDown, function() controls.press(Engine.Key["D" .. number]) end)
    end
    return made
end

function skills:part(number) return ("%s/%d"):format(self.path, number) end

-- Each frame.
function skills:step()
    for number = 1, COUNT do self:show(number, hero.skill(number)) end
end

function skills:show(number, skill)
    local button, shown = self:part(number), self.written[number]
    if not shown or shown.skill ~= skill then
        shown = { skill = skill }
        self.written[number] = shown
        self.window:show(button .. "/icon", skill ~= nil)
        if skill then self.window:draw(button .. "/icon", skill.icon, "icons") end
    end
    local left = hero.rest(skill)
    if left > 0 then self.window:part(button .. "/shade", Engine.Image).FillAmount = left / skill.rests end
    local seconds = math.ceil(left)
    if seconds == shown.seconds then return end
    shown.seconds = seconds
    self.window:show(button .. "/shade", seconds > 0)
    self.window:write(button .. "/seconds", seconds > 0 and tostring(seconds) or "")
end

return skills
