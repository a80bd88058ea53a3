-- Sound and picture. What the player changes counts at once.
local settings = require("settings")
local window = require("window")

local CHOICES = {
    quality = { off = 0, on = 1 },
    frames = { frames30 = 30, frames60 = 60 },
}

local Settings = window.kind("UI/Windows/settings.prefab")

function Settings:opened()
    for _, name in ipairs({ "music", "effects" }) do
        local slider = self:part("panel/" .. name, Engine.Slider)
        slider.Value = settings.get(name)
        self:listen(slider.Changed, function(value) settings.set(name, value) end)
    end
    for name, choices in pairs(CHOICES) do
        for choice, value in pairs(choices) do
            local toggle = self:part(("panel/%s/%s"):format(name, choice), Engine.Toggle)
            toggle.IsOn = settings.get(name) == value
            self:listen(toggle.Changed, function(isOn)
                if isOn then settings.set(name, value) end
            end)
        end
    end
    self:click("panel/close", self.escape)
end

function Settings:escape()
    settings.save()
    self:close()
end

Settings.enter = Settings.escape

return Settings
