-- How large windows and texts are: as large as the game's height lets them be. Where it is less wide than usual, windows have less
-- room at their sides, but no less than they need.
local events = require("events")

-- In units of the design.
local HIGH, WIDE, NARROW = 640, 1136, 860
-- Smaller letters than of so many pixels can't be read, and by so much they can grow where they stand.
local READABLE, GROWTH = 12, 1.5

local design = { HEIGHT = HIGH }
local screenWide, screenHigh, shape, wide

-- Takes the game's size and shape; false while they are the same.
local function look()
    local nowWide, nowHigh = Engine.Screen.Width, Engine.Screen.Height
    if nowWide == screenWide and nowHigh == screenHigh then return false end
    screenWide, screenHigh, shape = nowWide, nowHigh, nowWide / math.max(nowHigh, 1)
    wide = math.max(NARROW, math.min(HIGH * shape, WIDE))
    return true
end

look()

-- Of a canvas.
function design.fitCanvas(canvas) canvas:GetComponent(Engine.CanvasScaler).DesignSize = Engine.Vector2(wide, HIGH) end

-- By how much more than the client does one has to enlarge what hangs in the world to make it as large as in windows.
function design.getWorldScale() return WIDE / wide end

-- How much room windows have from side to side.
function design.getWidth() return math.max(wide, HIGH * shape) end

-- The size of letters that are small by nature: larger in a small window, where nobody could read them.
function design.getFontSize(size)
    return math.floor(math.max(size, math.min(READABLE * design.getWidth() / math.max(screenWide, 1), size * GROWTH)) + 0.5)
end

-- Each frame.
function design.step()
    if look() then events.raise(events.RESIZED) end
end

return design
