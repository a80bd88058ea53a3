-- The hero's buffs beside his life: a small picture for each, round which a shade runs, and the seconds that are left.
local blessings = require("play.blessings")

local MOST = 3

local view = {}
view.__index = view

-- "path" is that of a part with rows named 1 to 3, made from "UI/Parts/blessing.prefab".
function view.at(window, path)
    return setmetatable({ window = window, path = path, seconds = {} }, view)
end

function view:part(number) return ("%s/%d"):format(self.path, number) end

-- Each frame.
function view:step()
    if self.version ~= blessings.version then
        self.version = blessings.version
        for number = 1, MOST do
            local blessing, part = blessings.all[number], self:part(number)
            self.window:show(part, blessing ~= nil)
            if blessing then
                self.window:draw(part .. "/icon", blessing.picture, "icons")
                self.window:write(part .. "/name", blessing.name)
            end
        end
    end
    for number = 1, MOST do
        if blessings.all[number] then self:count(number, blessings.all[number]) end
    end
end

function view:count(number, blessing)
    local left = math.max(0, blessing.ends - Engine.Time.ExactNow)
    self.window:part(self:part(number) .. "/shade", Engine.Image).FillAmount = 1 - left / blessing.lasts
    local seconds = math.ceil(left)
    if self.seconds[number] == seconds then return end
    self.seconds[number] = seconds
    self.window:write(self:part(number) .. "/seconds", tostring(seconds))
end

return view
