-- What all windows share. A kind of window is made from a template, and opened as often as it is needed:
--
--     local Hello = window.kind("UI/Windows/hello.prefab")
--     function Hello:opened(name)
--         self:write("title", name)
--         self:click("close", self.close)
--     end
--     Hello:open("Ann")
--
-- Open windows lie on one stack. The top one hears the keys, see the module "keys". Whatever a window listens to and runs
-- ends when it closes.
local design = require("design")
local events = require("events")
local keys = require("keys")
local list = require("list")
local routines = require("routines")
local sounds = require("sounds")
local texts = require("texts")
local view = require("view")

-- Windows lie above what the scene draws, hints above them, and the client's own questions on top of all.
local ORDERS = { Windows = 5, Hints = 6 }
-- Windows fade in while they slide up by so many units.
local SECONDS, WAY = 0.15, 16

local window = setmetatable({ layer = "Windows" }, { __index = view })
window.__index = window

local stack = {}
-- How many windows of each layer still fade out. The next one waits for them, or one could read both at once.
local leaving = { Windows = 0, Hints = 0 }

-- Lies over the scene, and outlives it.
local function findLayer(name)
    local canvas = Engine.SceneObject.Find(name)
    if not canvas then
        canvas = Engine.SceneObject(name, Engine.Canvas, Engine.CanvasScaler)
        canvas:GetComponent(Engine.Canvas).Order = ORDERS[name]
        design.fitCanvas(canvas)
        Engine.EngineObject.Persist(canvas)
        -- Windows want to know how much room there is.
        Engine.Canvas.UpdateAll()
    end
    return canvas.Transform
end

-- Moves a window between out (0) and in (1). Only its "panel" slides, so that what covers the screen goes on covering it.
local function move(root, group, from, to)
    local panel = root:Find("panel") or root
    local place, start = panel.AnchoredPosition, Engine.Time.RealNow
    local part = 0
    while part < 1 do
        part = math.min(1, (Engine.Time.RealNow - start) / SECONDS)
        local seen = from + (to - from) * part
        group.Alpha = seen
        panel.AnchoredPosition = place - Engine.Vector2(0, WAY * (1 - seen) * (1 - seen))
        if part < 1 then routines.wait() end
    end
end

-- All texts below a part, as the design has them. What the player writes into a field needn't fit into it; what stands there before
-- that has no room to grow.
local function collectTexts(part, found, field)
    local text = part:GetComponent(Engine.Text)
    field = part:GetComponent(Engine.InputField) or field
    if text and (not field or field.TextView == text) then
        local isFree = text.BestFit or text.Overflow or field ~= nil
        found[#found + 1] = { text = text, size = text.FontSize, isFree = isFree }
    end
    for place = 0, part.ChildCount - 1 do collectTexts(part:GetChild(place), found, field) end
    return found
end

-- Where the game's window is so small that nobody could read them, letters on a panel are larger, as far as they have room. What lies
-- above the game itself has none. The window is filled by then: its rows are copies, each with letters of its own.
local function keepReadable(opened)
    local panel = opened.root:Find("panel")
    local all = panel and collectTexts(panel, {}) or {}
    local function settle()
        for _, one in ipairs(all) do
            local text, size = one.text, design.getFontSize(one.size)
            if not IsNull(text) then
                text.FontSize = size
                if not one.isFree then text.BestFit, text.MinSize = size > one.size, one.size end
            end
        end
    end
    opened:on(events.RESIZED, settle)
    settle()
end

function window.kind(template)
    local kind = setmetatable({ template = template }, { __index = window })
    kind.__index = kind
    return kind
end

-- Reads what it is made from ahead of time.
function window:prepare()
    self.made = Kestrun.KxLuaHelper.LoadResource(self.template, Engine.Template)
end

-- What is given goes on to the window's own "opened".
function window:open(...)
    local object = Kestrun.KxLuaHelper.LoadGoInstance(self.template)
    if not object then error("there is no template " .. self.template, 2) end
    local opened = setmetatable({ object = object, root = object.Transform, endings = {} }, self)
    opened.group = object:GetOrAdd(Engine.CanvasGroup)
    opened.group.Alpha = 0
    opened.root:SetParent(findLayer(self.layer), false)
    texts.fill(opened.root)
    if self.layer == "Windows" then
        Engine.EventSystem.Current:Select(nil)
        if #stack > 0 then
            stack[#stack]:covered(opened)
            sounds.play("page")
        end
        table.insert(stack, opened)
    end
    -- One that can't open leaves nothing behind that would take keys and clicks.
    local isFine, problem = xpcall(opened.opened, debug.traceback, opened, ...)
    if not isFine then
        opened:close()
        error(problem, 0)
    end
    if opened.object then
        if self.layer == "Windows" then keepReadable(opened) end
        opened:run(opened.appear)
    end
    return opened
end

function window.opened() end

-- Another window takes the keys, and is handed over; or gives them back.
function window.covered() end
function window.uncovered() end

-- Each frame in which it has the keys.
function window:hearKeys() keys.step(self) end

function window:appear()
    while leaving[self.layer] > 0 do routines.wait() end
    move(self.root, self.group, 0, 1)
end

function window:close()
    if not self.object then return end
    for _, ending in ipairs(self.endings) do events.tryCall(ending) end
    local isTop = stack[#stack] == self
    for place, other in ipairs(stack) do
        if other == self then table.remove(stack, place) end
    end
    if isTop and #stack > 0 then stack[#stack]:uncovered() end
    local object, root, group = self.object, self.root, self.group
    self.object, self.root, self.group, self.endings = nil, nil, nil, nil
    -- What lies below can be used at once.
    group.BlocksPointer = false
    leaving[self.layer] = leaving[self.layer] + 1
    routines.start(function()
        if group.Alpha > 0 then move(root, group, group.Alpha, 0) end
        Engine.EngineObject.Destroy(object)
        leaving[self.layer] = leaving[self.layer] - 1
    end)
end

function window.isOpen() return #stack > 0 end

-- Whether nothing lies over the lowest one.
function window.isBaseOnTop() return #stack == 1 end

-- None of them is uncovered for the last moment.
function window.closeAll()
    local all = stack
    stack = {}
    for place = #all, 1, -1 do all[place]:close() end
end

-- At the scripts' end, when nothing can fade any more.
function window.clear()
    stack = {}
    for name in pairs(ORDERS) do Engine.EngineObject.Destroy(Engine.SceneObject.Find(name)) end
end

-- Each frame.
function window.step()
    if #stack > 0 then stack[#stack]:hearKeys() end
end

-- What is to happen when it closes; at once where it has.
function window:atEnd(ending)
    if self.endings then table.insert(self.endings, ending) else ending() end
end

-- Listens to an event of a control.
function window:listen(event, listener)
    event:AddListener(listener)
    self:atEnd(function() event:RemoveListener(listener) end)
end

function window:click(path, action)
    self:listen(self:part(path, Engine.Button).Clicked, function()
        sounds.play("click")
        action(self)
    end)
end

-- Says in the part "panel/problem" what is wrong; nothing, with an empty text.
function window:complain(text)
    self:write("panel/problem", text)
    if text ~= "" then sounds.play("error") end
end

-- Listens to an event of the client.
function window:on(id, listener)
    events.listen(id, listener)
    self:atEnd(function() events.removeListener(id, listener) end)
end

-- Runs work that may wait. It may also close the window.
function window:run(work)
    local routine = routines.start(work, self)
    self:atEnd(function() routines.stop(routine) end)
end

-- Tells how much room the window has, at once and whenever the player changes that.
function window:fit(listener)
    self:run(function()
        local wide, high
        while true do
            local room = self.root.Rect
            if room.Width ~= wide or room.Height ~= high then
                wide, high = room.Width, room.Height
                listener(wide, high)
            end
            routines.wait()
        end
    end)
end

-- Covers the window with a picture, however large the player makes it. The parts in it show what lies behind them, and can move that.
function window:backdrop(path, texture)
    local whole = self:part(path, Engine.RawImage)
    whole.Texture = texture
    for place = 0, whole.Rect.ChildCount - 1 do
        local part = whole.Rect:GetChild(place)
        local image, from, to = part:GetComponent(Engine.RawImage), part.AnchorMin, part.AnchorMax
        image.Texture, image.UVRect = texture, Engine.Rect(from.X, from.Y, to.X - from.X, to.Y - from.Y)
    end
    local width, height = texture.Width, texture.Height
    self:fit(function() self:cover(path, width, height) end)
end

-- A list at the scroll view of a path, see the module "list".
function window:list(path, fill, choose)
    return list.new(self, path, fill, choose)
end

events.listen(events.RESIZED, function()
    for name in pairs(ORDERS) do
        local canvas = Engine.SceneObject.Find(name)
        if canvas then design.fitCanvas(canvas) end
    end
end)

return window
