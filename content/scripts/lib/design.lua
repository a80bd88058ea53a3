-- Converts between design units and pixels. Windows are designed for a height of 640 units, whatever the size of the game's window
-- is. In a narrow window they get less room at their sides, down to a minimum width.
local events = require("events")

-- In design units.
local HEIGHT, MAX_WIDTH, MIN_WIDTH = 640, 1136, 860
-- Smaller letters than this can't be read. The unit is a pixel.
local MIN_FONT_PIXELS = 12
-- Small letters can grow by this factor without leaving their place in the window.
local MAX_FONT_GROWTH = 1.5

local design = { HEIGHT = HEIGHT }
local screenWidth, screenHeight, aspect, canvasWidth

-- Updates all sizes. Returns false if the game's window still has the same size.
local function updateSize()
    local newWidth, newHeight = Engine.Screen.Width, Engine.Screen.Height
    if newWidth == screenWidth and newHeight == screenHeight then return false end
    screenWidth, screenHeight = newWidth, newHeight
    aspect = newWidth / math.max(newHeight, 1)
    canvasWidth = math.max(MIN_WIDTH, math.min(HEIGHT * aspect, MAX_WIDTH))
    return true
end

updateSize()

-- Sets the size in design units that a canvas must have room for.
function design.fitCanvas(canvas)
    canvas:GetComponent(Engine.CanvasScaler).DesignSize = Engine.Vector2(canvasWidth, HEIGHT)
end

-- Returns the factor for texts and images in the world. The client makes them too small in a narrow window.
function design.getWorldScale() return MAX_WIDTH / canvasWidth end

-- Returns the width of the game's window in design units.
function design.getWidth() return math.max(canvasWidth, HEIGHT * aspect) end

-- Returns the font size to use for letters that are small by design. In a small window they are larger, so that they stay readable.
function design.getFontSize(size)
    local minSize = MIN_FONT_PIXELS * design.getWidth() / math.max(screenWidth, 1)
    return math.floor(math.max(size, math.min(minSize, size * MAX_FONT_GROWTH)) + 0.5)
end

-- Called in each frame.
function design.step()
    if updateSize() then events.raise(events.RESIZED) end
end

return design
