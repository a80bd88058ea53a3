-- The base of all windows. A kind of window is created from a template, and can be opened as often as necessary:
--
--     local Hello = window.kind("UI/Windows/hello.prefab")
--     function Hello:onOpened(name)
--         self:setText("title", name)
--         self:onClick("close", self.close)
--     end
--     Hello:open("Ann")
--
-- Open windows form a stack. The top one gets the keys, see the module "keys". A window's listeners and routines end when it closes. All
-- functions of the module "view" are available, too.
local design = require("design")
local events = require("events")
local keys = require("keys")
local list = require("list")
local routines = require("routines")
local sounds = require("sounds")
local texts = require("texts")
local view = require("view")

-- The layers, and the order in which they are drawn. The client's own questions are above both.
local LAYER_ORDERS = { Windows = 5, Hints = 6 }
-- A window fades in within this many seconds. Meanwhile it slides up by some design units.
local FADE_TIME, SLIDE_DISTANCE = 0.15, 16

local window = setmetatable({ layer = "Windows" }, { __index = view })
window.__index = window

local stack = {}
-- How many windows of each layer are still fading out. The next one waits for them, because two texts on each other can't be read.
local closingCounts = { Windows = 0, Hints = 0 }

-- Returns the canvas of a layer. It is created if it doesn't exist, and stays when the scene changes.
local function getLayer(name)
    local canvas = Engine.SceneObject.Find(name)
    if not canvas then
        canvas = Engine.SceneObject(name, Engine.Canvas, Engine.CanvasScaler)
        canvas:GetComponent(Engine.Canvas).Order = LAYER_ORDERS[name]
        design.fitCanvas(canvas)
        Engine.EngineObject.Persist(canvas)
        -- The first window needs the size of the canvas immediately.
        Engine.Canvas.UpdateAll()
    end
    return canvas.Transform
end

-- Fades a window between invisible (0) and visible (1). Only its part "panel" slides, so that a background still covers the screen.
local function fade(root, group, from, to)
    local panel = root:Find("panel") or root
    local position, startTime = panel.AnchoredPosition, Engine.Time.RealNow
    local progress = 0
    while progress < 1 do
        progress = math.min(1, (Engine.Time.RealNow - startTime) / FADE_TIME)
        local alpha = from + (to - from) * progress
        group.Alpha = alpha
        panel.AnchoredPosition = position - Engine.Vector2(0, SLIDE_DISTANCE * (1 - alpha) * (1 - alpha))
        if progress < 1 then routines.wait() end
    end
end

-- Adds all texts in a part to a list, with the font sizes of the template. "canOverflow" is true for texts that needn't shrink to fit into
-- their place. "field" is the field for input that contains the part, or nil.
local function collectTexts(part, found, field)
    local text = part:GetComponent(Engine.Text)
    field = part:GetComponent(Engine.InputField) or field
    -- A field has two texts. What the player types ("TextView") scrolls, so it can overflow. The hint in an empty field can't grow.
    local isHint = field and field.TextView ~= text
    if text and not isHint then
        local canOverflow = text.BestFit or text.Overflow or field ~= nil
        found[#found + 1] = { text = text, size = text.FontSize, canOverflow = canOverflow }
    end
    for index = 0, part.ChildCount - 1 do collectTexts(part:GetChild(index), found, field) end
    return found
end

-- Enlarges the letters on a window's panel while the game's window is so small that they can't be read. They shrink again as far as their
-- place requires. Texts outside a panel don't change. Call this when the window has been filled, because new rows aren't included.
local function keepTextsReadable(opened)
    local panel = opened.root:Find("panel")
    local all = panel and collectTexts(panel, {}) or {}
    local function updateSizes()
        for _, entry in ipairs(all) do
            local text, size = entry.text, design.getFontSize(entry.size)
            if not IsNull(text) then
                text.FontSize = size
                if not entry.canOverflow then text.BestFit, text.MinSize = size > entry.size, entry.size end
            end
        end
    end
    opened:onEvent(events.RESIZED, updateSizes)
    updateSizes()
end

-- Creates a kind of window from the path of its template.
function window.kind(template)
    local kind = setmetatable({ template = template }, { __index = window })
    kind.__index = kind
    return kind
end

-- Loads the template ahead of time, so that the window opens without a delay.
function window:prepare()
    -- The field keeps the template in memory.
    self.loadedTemplate = Kestrun.KxLuaHelper.LoadResource(self.template, Engine.Template)
end

-- Opens a window, and returns it. The arguments are passed to its function "onOpened".
function window:open(...)
    local object = Kestrun.KxLuaHelper.LoadGoInstance(self.template)
    if not object then error("there is no template " .. self.template, 2) end
    local opened = setmetatable({ object = object, root = object.Transform, closeActions = {} }, self)
    opened.group = object:GetOrAdd(Engine.CanvasGroup)
    opened.group.Alpha = 0
    opened.root:SetParent(getLayer(self.layer), false)
    texts.fill(opened.root)

    if self.layer == "Windows" then
        Engine.EventSystem.Current:Select(nil)
        if #stack > 0 then
            stack[#stack]:onCovered(opened)
            sounds.play("page")
        end
        table.insert(stack, opened)
    end

    local hasSucceeded, problem = xpcall(opened.onOpened, debug.traceback, opened, ...)
    if not hasSucceeded then
        -- Otherwise an invisible window would take all keys and clicks.
        opened:close()
        error(problem, 0)
    end
    -- The window may have closed itself already.
    if opened.object then
        if self.layer == "Windows" then keepTextsReadable(opened) end
        opened:run(opened.fadeIn)
    end
    return opened
end

-- Called when the window has been created, with the arguments of "open". Kinds of windows replace this function, and the two below.
function window.onOpened() end

-- Called when another window opens above this one, and when this one is the top window again. The first function gets the other window.
function window.onCovered() end
function window.onUncovered() end

-- Called in each frame for the top window. A window that replaces this function has to handle all keys by itself.
function window:handleKeys() keys.step(self) end

function window:fadeIn()
    while closingCounts[self.layer] > 0 do routines.wait() end
    fade(self.root, self.group, 0, 1)
end

-- Closes the window. It fades out, but has no effect on keys and clicks any more.
function window:close()
    if not self.object then return end
    for _, action in ipairs(self.closeActions) do events.tryCall(action) end
    local isTop = stack[#stack] == self
    for index, other in ipairs(stack) do
        if other == self then table.remove(stack, index) end
    end
    if isTop and #stack > 0 then stack[#stack]:onUncovered() end

    local object, root, group = self.object, self.root, self.group
    self.object, self.root, self.group, self.closeActions = nil, nil, nil, nil
    group.BlocksPointer = false
    closingCounts[self.layer] = closingCounts[self.layer] + 1
    routines.start(function()
        if group.Alpha > 0 then fade(root, group, group.Alpha, 0) end
        Engine.EngineObject.Destroy(object)
        closingCounts[self.layer] = closingCounts[self.layer] - 1
    end)
end

function window.isOpen() return #stack > 0 end

-- Returns whether exactly one window is open. In the game, this is the one that is always there.
function window.isBaseOnTop() return #stack == 1 end

-- Closes all windows. None of them is uncovered while those above it close.
function window.closeAll()
    local all = stack
    stack = {}
    for index = #all, 1, -1 do all[index]:close() end
end

-- Removes all windows at once. Called when the scripts end, because no window can fade out any more.
function window.clear()
    stack = {}
    for name in pairs(LAYER_ORDERS) do Engine.EngineObject.Destroy(Engine.SceneObject.Find(name)) end
end

-- Called in each frame.
function window.step()
    if #stack > 0 then stack[#stack]:handleKeys() end
end

-- Calls a function when the window closes. If it is closed already, this happens immediately.
function window:onClose(action)
    if self.closeActions then table.insert(self.closeActions, action) else action() end
end

-- Listens to an event of a control until the window closes.
function window:listen(event, listener)
    event:AddListener(listener)
    self:onClose(function() event:RemoveListener(listener) end)
end

-- Calls a function of the window when the player clicks a button.
function window:onClick(path, action)
    self:listen(self:getPart(path, Engine.Button).Clicked, function()
        sounds.play("click")
        action(self)
    end)
end

-- Shows what is wrong in the part "panel/problem". An empty text removes the last message.
function window:showProblem(text)
    self:setText("panel/problem", text)
    if text ~= "" then sounds.play("error") end
end

-- Listens to an event of the module "events" until the window closes.
function window:onEvent(id, listener)
    events.listen(id, listener)
    self:onClose(function() events.removeListener(id, listener) end)
end

-- Runs a function of the window as a routine, see the module "routines". It ends when the window closes.
function window:run(work)
    local routine = routines.start(work, self)
    self:onClose(function() routines.stop(routine) end)
end

-- Calls a function with the width and the height of the window in design units, now and whenever they change.
function window:onResize(listener)
    self:run(function()
        local width, height
        while true do
            local area = self.root.Rect
            if area.Width ~= width or area.Height ~= height then
                width, height = area.Width, area.Height
                listener(width, height)
            end
            routines.wait()
        end
    end)
end

-- Covers the window with a texture, in the part at this path. Each image in that part shows the section of the texture that it covers. The
-- component "Breeze" moves these sections, so that things in the texture seem to move in the wind.
function window:setBackdrop(path, texture)
    local backdrop = self:getPart(path, Engine.RawImage)
    backdrop.Texture = texture
    for index = 0, backdrop.Rect.ChildCount - 1 do
        local part = backdrop.Rect:GetChild(index)
        local image, from, to = part:GetComponent(Engine.RawImage), part.AnchorMin, part.AnchorMax
        image.Texture, image.UVRect = texture, Engine.Rect(from.X, from.Y, to.X - from.X, to.Y - from.Y)
    end
    local width, height = texture.Width, texture.Height
    self:onResize(function() self:coverArea(path, width, height) end)
end

-- Creates a list in a scroll view, see the module "list".
function window:createList(path, fill, choose)
    return list.new(self, path, fill, choose)
end

events.listen(events.RESIZED, function()
    for name in pairs(LAYER_ORDERS) do
        local canvas = Engine.SceneObject.Find(name)
        if canvas then design.fitCanvas(canvas) end
    end
end)

return window
