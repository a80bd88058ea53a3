-- Places a panel and the hero in a window: side by side, or the hero above the panel if the window is narrow. All sizes are in design
-- units.
local Vector2 = Engine.Vector2

-- The margin around the panel, and the size of the largest panel.
local MARGIN, PANEL_WIDTH, PANEL_HEIGHT = 40, 716, 512
-- The size of the hero with its weapon, and the smallest scale at which it is shown.
local HERO_WIDTH, HERO_HEIGHT, MIN_HERO_SCALE = 250, 620, 0.4

local panelLayout = { MAX_HEIGHT = PANEL_HEIGHT }

-- Returns whether the hero is above the panel.
local function isStacked(width, height)
    local isNarrow = width < PANEL_WIDTH + MARGIN + HERO_WIDTH
    return isNarrow and height > PANEL_HEIGHT + MARGIN + HERO_HEIGHT * MIN_HERO_SCALE
end

-- Places the part "panel" of a window: on the right, or below the hero.
function panelLayout.placePanel(window)
    local panel = window:getPart("panel")
    window:onResize(function(width, height)
        local isBelow = isStacked(width, height)
        local anchor = isBelow and Vector2(0.5, 0) or Vector2(1, 0.5)
        panel.AnchorMin, panel.AnchorMax, panel.Pivot = anchor, anchor, anchor
        panel.AnchoredPosition = isBelow and Vector2(0, MARGIN) or Vector2(-MARGIN, 0)
    end)
end

-- Places the part with the hero in the middle of the remaining area, and makes it smaller if necessary.
function panelLayout.placeHero(window, path)
    local hero = window:getPart(path)
    hero.AnchorMin, hero.AnchorMax, hero.Pivot = Vector2(0, 1), Vector2(0, 1), Vector2(0.5, 0.5)
    window:onResize(function(width, height)
        if isStacked(width, height) then
            height = height - PANEL_HEIGHT - MARGIN
        else
            width = width - PANEL_WIDTH - MARGIN
        end
        local scale = math.min(1, width / HERO_WIDTH, height / HERO_HEIGHT)
        hero.LocalScale = Engine.Vector3(scale, scale, 1)
        hero.AnchoredPosition = Vector2(width / 2, -height / 2)
    end)
end

return panelLayout
