-- Places signs that point at entities outside the screen, or at friends in a crowd. They don't cover other parts of the window or each
-- other: the client knows where there is room.
local wrapper = Kestrun.KxLuaWrapper
-- A sign moves gradually to its new position. The greater this number, the faster it moves.
local SPEED = 12

local edgeSigns = {}

-- Moves a part of a window to a position, or to the nearest one where there is room. The position is relative to the middle of the window,
-- in design units. "bounds" says how far the sign reaches from its own middle: left, bottom, right and top. A new sign doesn't move
-- gradually.
function edgeSigns.moveTo(window, part, x, y, bounds, isNew)
    local area = window.root.Rect
    local scale = Engine.Screen.Width / math.max(area.Width, 1)
    local left, bottom = x + area.Width / 2 + bounds.left, y + area.Height / 2 + bounds.bottom
    local width, height = bounds.right - bounds.left, bounds.top - bounds.bottom
    local free = wrapper.FindFreePosition(left * scale, bottom * scale, width * scale, height * scale)
    x = free.X / scale - bounds.left - area.Width / 2
    y = free.Y / scale - bounds.bottom - area.Height / 2

    local current = part.AnchoredPosition
    local remaining = isNew and 0 or math.exp(-SPEED * Engine.Time.RealDelta)
    part.AnchoredPosition = Engine.Vector2(x + (current.X - x) * remaining, y + (current.Y - y) * remaining)
end

-- Moves a part of a window to the edge of the screen, in a direction from the middle.
function edgeSigns.moveToEdge(window, part, angle, bounds, isNew)
    local area, x, y = window.root.Rect, math.cos(angle), math.sin(angle)
    local divisor = 2 * math.max(math.abs(x) / area.Width, math.abs(y) / area.Height)
    edgeSigns.moveTo(window, part, x / divisor, y / divisor, bounds, isNew)
end

return edgeSigns
