-- Signs at the edge of the picture point at what isn't in it. They lie beside all other parts of the window and beside one another:
-- the client alone knows where there is room.
local wrapper = Kestrun.KxLuaWrapper
-- By how much of the way that is left a sign moves in a second.
local SPEED = 12

local edge = {}

-- Puts a part of a window where there is room for it, near to a place in units from the middle. It reaches so far around its own middle:
-- "reach" has left, below, right and above.
function edge.put(window, part, x, y, reach, isNew)
    local room = window.root.Rect
    local scale = Engine.Screen.Width / math.max(room.Width, 1)
    local left, below = x + room.Width / 2 + reach[1], y + room.Height / 2 + reach[2]
    local corner = wrapper.FindRoom(left * scale, below * scale, (reach[3] - reach[1]) * scale, (reach[4] - reach[2]) * scale)
    x, y = corner.X / scale - reach[1] - room.Width / 2, corner.Y / scale - reach[2] - room.Height / 2
    local last, rest = part.AnchoredPosition, isNew and 0 or math.exp(-SPEED * Engine.Time.RealDelta)
    part.AnchoredPosition = Engine.Vector2(x + (last.X - x) * rest, y + (last.Y - y) * rest)
end

-- The same at the picture's edge, in a direction.
function edge.putAt(window, part, turn, reach, isNew)
    local room, x, y = window.root.Rect, math.cos(turn), math.sin(turn)
    local far = 2 * math.max(math.abs(x) / room.Width, math.abs(y) / room.Height)
    edge.put(window, part, x / far, y / far, reach, isNew)
end

return edge
