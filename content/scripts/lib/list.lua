-- A list of any length in a scroll view. It creates only as many rows as are visible, and fills them again when the player scrolls. The
-- first child of the scroll view's content is the pattern for the rows.
--
--     self.servers = self:createList("servers", function(row, server) row:setText("name", server.name) end, self.choose)
--     self.servers:set(all)
local sounds = require("sounds")
local view = require("view")

-- Between two rows, in design units.
local GAP = 4

local list = {}
list.__index = list

-- Creates a list in the scroll view at a path of a window. "fill(row, item)" is called to show an item in a row. "choose(window, item)"
-- is optional, and is called when the player clicks an item.
function list.new(window, path, fill, choose)
    local scroll = window:getPart(path, Engine.ScrollView)
    local pattern = scroll.Content:GetChild(0)
    local rowHeight = pattern.Rect.Height + GAP
    local self = setmetatable({
        content = scroll.Content,
        viewport = scroll.Viewport,
        rowHeight = rowHeight,
        fill = fill,
        items = {},
        rows = {},
        -- One more than fit, because the rows at the top and at the bottom can be cut off.
        rowCount = math.ceil(scroll.Viewport.Rect.Height / rowHeight) + 1,
    }, list)

    for index = 1, self.rowCount do
        local object = index == 1 and pattern.SceneObject or Engine.SceneObject.Copy(pattern.SceneObject, scroll.Content)
        local row = view.new(object.Transform)
        self.rows[index] = row
        if choose then
            window:listen(row:getPart("", Engine.Button).Clicked, function()
                sounds.play("click")
                choose(window, row.item)
            end)
        end
    end
    window:listen(scroll.Scrolled, function() self:update() end)
    return self
end

-- Shows a table of items. If their content has changed, call this with the same table again.
function list:set(items)
    self.items = items
    self.content.SizeDelta = Engine.Vector2(self.content.SizeDelta.X, math.max(0, #items * self.rowHeight - GAP))
    for _, row in ipairs(self.rows) do row.number = nil end
    self:update()
end

-- Returns the item above (-1) or below (1) another one, and scrolls to it. At the end of the list this is the same item.
function list:findNext(item, direction)
    -- An item that isn't in the list counts as the one before the first or behind the last.
    local index = direction > 0 and 0 or #self.items + 1
    for number, other in ipairs(self.items) do
        if other == item then index = number end
    end
    index = math.max(1, math.min(index + direction, #self.items))

    local top, viewHeight = (index - 1) * self.rowHeight, self.viewport.Rect.Height
    local bottom = top + self.rowHeight - GAP
    local scrolled = math.max(bottom - viewHeight, math.min(self.content.AnchoredPosition.Y, top))
    self.content.AnchoredPosition = Engine.Vector2(self.content.AnchoredPosition.X, scrolled)
    return self.items[index]
end

-- Fills the rows whose items are no longer visible with those that have come into view.
function list:update()
    local first = math.max(0, self.content.AnchoredPosition.Y) // self.rowHeight
    for number = first, first + self.rowCount - 1 do
        local row = self.rows[number % self.rowCount + 1]
        if row.number ~= number then
            row.number, row.item = number, self.items[number + 1]
            row.root.SceneObject:SetActive(row.item ~= nil)
            row.root.AnchoredPosition = Engine.Vector2(0, -number * self.rowHeight)
            if row.item then self.fill(row, row.item) end
        end
    end
end

return list
