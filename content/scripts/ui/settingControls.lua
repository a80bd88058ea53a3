-- Connects sliders, switches and groups of buttons in a window with the settings of the same names. What the player changes has an effect
-- immediately. If a setting changes by itself, its control shows that.
local routines = require("routines")
local settings = require("settings")

-- The settings with a group of buttons, and the value of each button.
local BUTTON_VALUES = {
    quality = { off = 0, on = 1 },
    frames = { frames30 = 30, frames60 = 60 },
}
-- Follows the name of a setting that the client has reduced.
local LOWERED_MARK = "*"

local settingControls = {}

-- Each of the following functions connects a control, and returns a function that shows a value in it.

local function bindButtons(window, path, name)
    local buttonsByValue = {}
    for button, value in pairs(BUTTON_VALUES[name]) do
        local toggle = window:getPart(path .. "/" .. button, Engine.Toggle)
        buttonsByValue[value] = toggle
        window:listen(toggle.Changed, function(isOn)
            if isOn then settings.set(name, value) end
        end)
    end
    return function(value)
        if buttonsByValue[value] then buttonsByValue[value].IsOn = true end
    end
end

local function bindSlider(window, slider, name)
    window:listen(slider.Changed, function(value) settings.set(name, value) end)
    return function(value) slider.Value = value end
end

local function bindSwitch(window, switch, name)
    window:listen(switch.Changed, function(isOn) settings.set(name, isOn and 1 or 0) end)
    return function(value) switch.IsOn = value == 1 end
end

local function bindControl(window, path, name)
    if BUTTON_VALUES[name] then return bindButtons(window, path, name) end
    local part = window:getPart(path)
    local slider = part:GetComponent(Engine.Slider)
    if slider then return bindSlider(window, slider, name) end
    return bindSwitch(window, part:GetComponent(Engine.Toggle), name)
end

-- Returns a function that adds the mark to the label of a control, or removes it. The label is beside the control, or in it.
local function bindLabel(window, path)
    local part = window.root:Find(path .. "Label") or window.root:Find(path .. "/label")
    local label = part:GetComponent(Engine.Text)
    local text = label.Value
    return function(isLowered) label.Value = isLowered and text .. LOWERED_MARK or text end
end

-- Connects the controls in a part of a window with the settings of these names. "onLowered" is optional. It is called with whether the
-- client has reduced any of the settings, now and whenever that can have changed.
function settingControls.bind(window, path, names, onLowered)
    local rows = {}
    for index, name in ipairs(names) do
        local controlPath = path .. "/" .. name
        rows[index] = {
            name = name,
            showValue = bindControl(window, controlPath, name),
            showMark = bindLabel(window, controlPath),
        }
    end

    local function updateRow(row)
        row.showValue(settings.get(row.name))
        row.isLowered = settings.isLowered(row.name)
        row.showMark(row.isLowered)
    end
    local function reportLowered()
        local hasLowered = false
        for _, row in ipairs(rows) do hasLowered = hasLowered or row.isLowered end
        if onLowered then onLowered(hasLowered) end
    end
    -- Updates the rows whose settings have changed by themselves. Returns whether there are any.
    local function updateChangedRows()
        local hasChanged = false
        for _, row in ipairs(rows) do
            local value = settings.getCurrent(row.name)
            if value ~= row.currentValue then
                row.currentValue, hasChanged = value, true
                updateRow(row)
            end
        end
        return hasChanged
    end

    for _, row in ipairs(rows) do
        row.currentValue = settings.getCurrent(row.name)
        updateRow(row)
    end
    reportLowered()
    window:run(function()
        while true do
            routines.wait()
            local hasChanged = updateChangedRows()
            if hasChanged then reportLowered() end
        end
    end)
end

return settingControls
