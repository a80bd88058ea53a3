-- A piece of interface: a window, or a row of a list. Its parts are named by their path in the template.
local view = {}
view.__index = view

local SKIN = "UI/Skin/%s.png"

function view.at(root)
    return setmetatable({ root = root }, view)
end

-- A part by its path, or a component of it. The empty path is the piece itself.
function view:part(path, class)
    local part = path == "" and self.root or self.root:Find(path)
    if part and class then part = part:GetComponent(class) end
    return part or error(("%s has no %s'%s'"):format(self.root.Name, class and tostring(class) .. " at " or "part ", path), 2)
end

function view:write(path, text)
    self:part(path, Engine.Text).Value = text
end

function view:show(path, isShown)
    self:part(path).SceneObject:SetActive(isShown)
end

-- Another row like the hidden one at a path, after the last. For few rows; the module "list" is for many.
function view:row(path)
    local pattern = self:part(path)
    local row = Engine.SceneObject.Copy(pattern.SceneObject, pattern.Parent)
    row:SetActive(true)
    return row.Transform
end

-- Shows another picture of the skin, or of another sheet beside it.
function view:draw(path, name, sheet)
    local file = SKIN:format(sheet or "skin")
    self:part(path, Engine.Image).Sprite = Kestrun.KxLuaHelper.LoadSubResource(file, name, Engine.Sprite)
end

-- Covers the whole piece with something of these proportions, whatever its own are.
function view:cover(path, width, height)
    local room = self.root.Rect
    local scale = math.max(room.Width / width, room.Height / height)
    self:part(path).SizeDelta = Engine.Vector2(width * scale, height * scale)
end

return view
