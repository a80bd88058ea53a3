-- Sliders, switches and choices that stand for settings of the same names. What the player changes counts at once.
local settings = require("settings")

-- Of settings that one chooses from several buttons: the value of each.
local BUTTONS = {
    quality = { off = 0, on = 1 },
    frames = { frames30 = 30, frames60 = 60 },
}

local choices = {}

local function bindButtons(window, path, name)
    for button, value in pairs(BUTTONS[name]) do
        local toggle = window:part(path .. "/" .. button, Engine.Toggle)
        toggle.IsOn = settings.get(name) == value
        window:listen(toggle.Changed, function(isOn)
            if isOn then settings.set(name, value) end
        end)
    end
end

local function bindSlider(window, slider, name)
    slider.Value = settings.get(name)
    window:listen(slider.Changed, function(value) settings.set(name, value) end)
end

local function bindSwitch(window, switch, name)
    switch.IsOn = settings.get(name) == 1
    window:listen(switch.Changed, function(isOn) settings.set(name, isOn and 1 or 0) end)
end

function choices.bind(window, path, names)
    for _, name in ipairs(names) do
        local own = path .. "/" .. name
        local part = window:part(own)
        local slider, switch = part:GetComponent(Engine.Slider), part:GetComponent(Engine.Toggle)
        if BUTTONS[name] then
            bindButtons(window, own, name)
        elseif slider then
            bindSlider(window, slider, name)
        else
            bindSwitch(window, switch, name)
        end
    end
end

return choices
