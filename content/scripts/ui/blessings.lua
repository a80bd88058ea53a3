-- Shows the hero's blessings beside its health bar: an icon for each, the seconds that remain, and a shade that covers the icon gradually.
local blessings = require("play.blessings")

local MAX_SHOWN = 3

local blessingIcons = {}
blessingIcons.__index = blessingIcons

-- Creates the icons in a part of a window. It has rows named 1 to 3, made from "UI/Parts/blessing.prefab".
function blessingIcons.new(window, path)
    local self = setmetatable({ window = window, rows = {} }, blessingIcons)
    for number = 1, MAX_SHOWN do
        local rowPath = ("%s/%d"):format(path, number)
        self.rows[number] = { path = rowPath, shade = window:getPart(rowPath .. "/shade", Engine.Image) }
    end
    return self
end

-- Called in each frame.
function blessingIcons:step()
    local haveChanged = self.version ~= blessings.version
    self.version = blessings.version
    for number, row in ipairs(self.rows) do
        local blessing = blessings.all[number]
        if haveChanged then self:showBlessing(row, blessing) end
        if blessing then self:updateTime(row, blessing) end
    end
end

-- Shows a blessing in a row, or hides the row with nil.
function blessingIcons:showBlessing(row, blessing)
    self.window:setVisible(row.path, blessing ~= nil)
    if not blessing then return end
    self.window:setSprite(row.path .. "/icon", blessing.icon, "icons")
    self.window:setText(row.path .. "/name", blessing.name)
end

function blessingIcons:updateTime(row, blessing)
    local remaining = math.max(0, blessing.endTime - Engine.Time.ExactNow)
    row.shade.FillAmount = 1 - remaining / blessing.duration
    -- The blessing works until the server removes it, so this never shows 0.
    local seconds = math.max(1, math.ceil(remaining))
    if row.seconds == seconds then return end
    row.seconds = seconds
    self.window:setText(row.path .. "/seconds", tostring(seconds))
end

return blessingIcons
