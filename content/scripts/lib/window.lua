-- What all windows share. A kind of window is made from a template, and opened as often as it is needed:
--
--     local Hello = window.kind("UI/Windows/hello.prefab")
--     function Hello:opened(name)
--         self:write("title", name)
--         self:click("close", self.close)
--     end
--     Hello:open("Ann")
--
-- Whatever a window listens to and runs ends when it closes.
local events = require("events")
local routines = require("routines")

local LAYER = "Windows"

local window = {}
window.__index = window

-- Lies over the scene, and outlives it.
local function layer()
    local canvas = Engine.SceneObject.Find(LAYER)
    if not canvas then
        canvas = Engine.SceneObject(LAYER, Engine.Canvas, Engine.CanvasScaler)
        Engine.EngineObject.Persist(canvas)
    end
    return canvas.Transform
end

function window.kind(template)
    local kind = setmetatable({ template = template }, window)
    kind.__index = kind
    return kind
end

-- What is given goes on to the window's own "opened".
function window:open(...)
    local object = Kestrun.KxLuaHelper.LoadGoInstance(self.template)
    if not object then error("there is no template " .. self.template, 2) end
    local opened = setmetatable({ object = object, root = object.Transform, endings = {} }, self)
    opened.root:SetParent(layer(), false)
    opened:opened(...)
    return opened
end

function window:opened() end

function window:close()
    if not self.object then return end
    for _, ending in ipairs(self.endings) do ending() end
    Engine.EngineObject.Destroy(self.object)
    self.object, self.root, self.endings = nil, nil, nil
end

-- A part by its path, or a component of it.
function window:part(path, class)
    local part = self.root:Find(path)
    if part and class then part = part:GetComponent(class) end
    return part or error(("%s has no %s'%s'"):format(self.template, class and tostring(class) .. " at " or "part ", path), 2)
end

function window:write(path, text)
    self:part(path, Engine.Text).Value = text
end

-- Listens to an event of a control.
function window:listen(event, listener)
    event:AddListener(listener)
    table.insert(self.endings, function() event:RemoveListener(listener) end)
end

function window:click(path, action)
    self:listen(self:part(path, Engine.Button).Clicked, function() action(self) end)
end

-- Listens to an event of the client.
function window:on(id, listener)
    events.listen(id, listener)
    table.insert(self.endings, function() events.forget(id, listener) end)
end

-- Runs work that may wait.
function window:run(work)
    local routine = routines.start(work, self)
    table.insert(self.endings, function() routines.stop(routine) end)
end

-- Another row like the hidden one at a path, after the last.
function window:row(path)
    local pattern = self:part(path)
    local row = Engine.SceneObject.Copy(pattern.SceneObject, pattern.Parent)
    row:SetActive(true)
    return row.Transform
end

return window
