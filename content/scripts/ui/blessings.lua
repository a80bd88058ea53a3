-- The hero's buffs beside his life: a small picture for each, round which a shade runs, and the seconds that are left.
local blessings = require("play.blessings")

local MOST = 3

local view = {}
view.__index = view

-- "path" is that of a part with rows named 1 to 3, made from "UI/Parts/blessing.prefab".
function view.at(window, path)
    local made = setmetatable({ window = window, rows = {} }, view)
    for number = 1, MOST do
        local row = ("%s/%d"):format(path, number)
        made.rows[number] = { path = row, shade = window:part(row .. "/shade", Engine.Image) }
    end
    return made
end

-- Each frame.
function view:step()
    local isChanged = self.version ~= blessings.version
    self.version = blessings.version
    for number, row in ipairs(self.rows) do
        local blessing = blessings.all[number]
        if isChanged then self:change(row, blessing) end
        if blessing then self:count(row, blessing) end
    end
end

function view:change(row, blessing)
    self.window:show(row.path, blessing ~= nil)
    if not blessing then return end
    self.window:draw(row.path .. "/icon", blessing.icon, "icons")
    self.window:write(row.path .. "/name", blessing.name)
end

function view:count(row, blessing)
    local left = math.max(0, blessing.endTime - Engine.Time.ExactNow)
    row.shade.FillAmount = 1 - left / blessing.duration
    -- He has it until the server takes it from him.
    local seconds = math.max(1, math.ceil(left))
    if row.seconds == seconds then return end
    row.seconds = seconds
    self.window:write(row.path .. "/seconds", tostring(seconds))
end

return view
