-- Sliders, switches and choices that stand for settings of the same names. What the player changes counts at once, and what
-- changes by itself is seen.
local routines = require("routines")
local settings = require("settings")

-- Of settings that one chooses from several buttons: the value of each.
local BUTTONS = {
    quality = { off = 0, on = 1 },
    frames = { frames30 = 30, frames60 = 60 },
}
-- At the name of what the client has lowered.
local MARK = "*"

local choices = {}

-- Each of these gives what shows the setting as it is now.

local function bindButtons(window, path, name)
    local toggles = {}
    for button, value in pairs(BUTTONS[name]) do
        local toggle = window:part(path .. "/" .. button, Engine.Toggle)
        toggles[value] = toggle
        window:listen(toggle.Changed, function(isOn)
            if isOn then settings.set(name, value) end
        end)
    end
    return function(value)
        if toggles[value] then toggles[value].IsOn = true end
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

local function bind(window, path, name)
    local part = window:part(path)
    local slider, switch = part:GetComponent(Engine.Slider), part:GetComponent(Engine.Toggle)
    if BUTTONS[name] then return bindButtons(window, path, name) end
    return slider and bindSlider(window, slider, name) or bindSwitch(window, switch, name)
end

-- The name beside a control, or in it.
local function marker(window, path)
    local label = window.root:Find(path .. "Label") or window.root:Find(path .. "/label")
    local text = label:GetComponent(Engine.Text)
    local name = text.Value
    return function(isLowered) text.Value = isLowered and name .. MARK or name end
end

-- "lowered" hears whether any of them is, whenever that may have changed.
function choices.bind(window, path, names, lowered)
    local rows = {}
    for place, name in ipairs(names) do
        local own = path .. "/" .. name
        rows[place] = { name = name, show = bind(window, own, name), mark = marker(window, own) }
    end
    local function refresh(row)
        row.show(settings.get(row.name))
        row.isLowered = settings.isLowered(row.name)
        row.mark(row.isLowered)
    end
    local function tell()
        local isAny = false
        for _, row in ipairs(rows) do isAny = isAny or row.isLowered end
        if lowered then lowered(isAny) end
    end
    for _, row in ipairs(rows) do
        row.now = settings.getCurrent(row.name)
        refresh(row)
    end
    tell()
    window:run(function()
        while true do
            routines.wait()
            local isChanged = false
            for _, row in ipairs(rows) do
                local now = settings.getCurrent(row.name)
                if now ~= row.now then
                    row.now, isChanged = now, true
                    refresh(row)
                end
            end
            if isChanged then tell() end
        end
    end)
end

return choices
