-- How large windows and texts are: as large as the game's height lets them be. Where it is less wide than usual, windows have less
-- room at their sides, but no less than they need.
local events = require("events")

-- In units of the design.
local HIGH, WIDE, NARROW = 640, 1136, 860

local design = {}
local shape, wide

-- Takes the game's shape; false while that is the same.
local function look()
    local now = Engine.Screen.Width / math.max(Engine.Screen.Height, 1)
    if now == shape then return false end
    shape, wide = now, math.max(NARROW, math.min(HIGH * now, WIDE))
    return true
end

look()

-- Of a canvas.
function design.fit(canvas) canvas:GetComponent(Engine.CanvasScaler).DesignSize = Engine.Vector2(wide, HIGH) end

-- By how much more than the client does one has to enlarge what hangs in the world to make it as large as in windows.
function design.scale() return WIDE / wide end

-- How much room windows have from side to side.
function design.width() return math.max(wide, HIGH * shape) end

-- Whether what stands side by side as a rule needs more than one row.
function design.isNarrow() return design.scale() > 1.1 end

-- Each frame.
function design.step()
    if look() then events.raise(events.RESIZED) end
end

return design
