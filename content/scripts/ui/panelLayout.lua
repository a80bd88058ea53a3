-- How a panel and the hero's figure share the room of a window: side by side, or he above it where the window is narrow. All in
-- units of the design.
local Vector2 = Engine.Vector2

-- Around the panel, and the widest and highest of those beside which he stands.
local MARGIN, WIDE, HIGH = 40, 716, 512
-- How much he needs, with his weapon, and how much smaller he may become.
local BROAD, TALL, SMALLEST = 250, 620, 0.4

local beside = {}

local function hasRoomAbove(wide, high)
    return wide < WIDE + MARGIN + BROAD and high > HIGH + MARGIN + TALL * SMALLEST
end

-- The "panel" of a window.
function beside.panel(window)
    local panel = window:part("panel")
    window:fit(function(wide, high)
        local isBelow = hasRoomAbove(wide, high)
        local anchor = isBelow and Vector2(0.5, 0) or Vector2(1, 0.5)
        panel.AnchorMin, panel.AnchorMax, panel.Pivot = anchor, anchor, anchor
        panel.AnchoredPosition = isBelow and Vector2(0, MARGIN) or Vector2(-MARGIN, 0)
    end)
end

-- The part with his figure.
function beside.figure(window, path)
    local figure = window:part(path)
    figure.AnchorMin, figure.AnchorMax, figure.Pivot = Vector2(0, 1), Vector2(0, 1), Vector2(0.5, 0.5)
    window:fit(function(wide, high)
        if hasRoomAbove(wide, high) then high = high - HIGH - MARGIN else wide = wide - WIDE - MARGIN end
        local scale = math.min(1, wide / BROAD, high / TALL)
        figure.LocalScale = Engine.Vector3(scale, scale, 1)
        figure.AnchoredPosition = Vector2(wide / 2, -high / 2)
    end)
end

return beside
