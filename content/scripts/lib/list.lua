-- A list of any length, with only as many rows as can be seen. The first child of the scroll view's content is the
-- pattern for them. "fill(row, item)" writes an item into a row, "choose(item)" hears of clicks:
--
--     self.servers = self:list("servers", function(row, server) row:write("name", server.name) end, self.choose)
--     self.servers:set(all)
local sounds = require("sounds")
local view = require("view")

local GAP = 4

local list = {}
list.__index = list

function list.new(window, path, fill, choose)
    local scroll = window:part(path, Engine.ScrollView)
    local pattern = scroll.Content:GetChild(0)
    local height = pattern.Rect.Height + GAP
    local made = setmetatable({
        content = scroll.Content,
        view = scroll.Viewport,
        step = height,
        fill = fill,
        items = {},
        rows = {},
        -- One is seen in part at the top, one at the bottom.
        room = math.ceil(scroll.Viewport.Rect.Height / height) + 1,
    }, list)

    for place = 1, made.room do
        local object = place == 1 and pattern.SceneObject or Engine.SceneObject.Copy(pattern.SceneObject, scroll.Content)
        local row = view.at(object.Transform)
        made.rows[place] = row
        if choose then
            window:listen(row:part("", Engine.Button).Clicked, function()
                sounds.play("click")
                choose(window, row.item)
            end)
        end
    end
    window:listen(scroll.Scrolled, function() made:update() end)
    return made
end

-- Shows other items, or the same ones anew.
function list:set(items)
    self.items = items
    self.content.SizeDelta = Engine.Vector2(self.content.SizeDelta.X, math.max(0, #items * self.step - GAP))
    for _, row in ipairs(self.rows) do row.number = nil end
    self:update()
end

-- The item above or below another one, which is scrolled into view.
function list:beside(item, way)
    local at = way > 0 and 0 or #self.items + 1
    for number, other in ipairs(self.items) do
        if other == item then at = number end
    end
    at = math.max(1, math.min(at + way, #self.items))
    local top, height = (at - 1) * self.step, self.view.Rect.Height
    local scrolled = math.max(top + self.step - GAP - height, math.min(self.content.AnchoredPosition.Y, top))
    self.content.AnchoredPosition = Engine.Vector2(self.content.AnchoredPosition.X, scrolled)
    return self.items[at]
end

-- Gives the rows that left the view to the items that came into it.
function list:update()
    local first = math.max(0, self.content.AnchoredPosition.Y) // self.step
    for number = first, first + self.room - 1 do
        local row = self.rows[number % self.room + 1]
        if row.number ~= number then
            row.number, row.item = number, self.items[number + 1]
            row.root.SceneObject:SetActive(row.item ~= nil)
            row.root.AnchoredPosition = Engine.Vector2(0, -number * self.step)
            if row.item then self.fill(row, row.item) end
        end
    end
end

return list
