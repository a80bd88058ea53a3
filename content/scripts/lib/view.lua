-- A part of the interface: a window, or a row of a list. Its functions find the parts of its template by their path, and change them.
-- The empty path is the view itself.
local view = {}
view.__index = view

local SHEET_PATH = "UI/Skin/%s.png"

-- Creates a view for an object of the interface.
function view.new(root)
    return setmetatable({ root = root }, view)
end

-- Returns a part, or one of its components. It is an error if there is none.
function view:getPart(path, class)
    local part = path == "" and self.root or self.root:Find(path)
    if part and class then part = part:GetComponent(class) end
    if part then return part end
    local missing = class and tostring(class) .. " at " or "part "
    error(("%s has no %s'%s'"):format(self.root.Name, missing, path), 2)
end

function view:setText(path, text)
    self:getPart(path, Engine.Text).Value = text
end

function view:setVisible(path, isVisible)
    self:getPart(path).SceneObject:SetActive(isVisible)
end

-- Adds a copy of a hidden row behind the others, and returns it. For long lists there is the module "list".
function view:addRow(path)
    local pattern = self:getPart(path)
    local row = Engine.SceneObject.Copy(pattern.SceneObject, pattern.Parent)
    row:SetActive(true)
    return row.Transform
end

-- Shows another image of the sheet "skin", or of another sheet.
function view:setSprite(path, name, sheet)
    local file = SHEET_PATH:format(sheet or "skin")
    self:getPart(path, Engine.Image).Sprite = Kestrun.KxLuaHelper.LoadSubResource(file, name, Engine.Sprite)
end

-- Enlarges a part so that it covers the whole view, and keeps the proportions of the given size.
function view:coverArea(path, width, height)
    local area = self.root.Rect
    local scale = math.max(area.Width / width, area.Height / height)
    self:getPart(path).SizeDelta = Engine.Vector2(width * scale, height * scale)
end

return view
