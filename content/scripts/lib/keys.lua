-- The keys of the top window. Each window can be used without a mouse:
--
--     Tab            leads through its controls, with Shift back; a frame shows where one is
--     Enter, Space   press the control, if one was chosen so; otherwise Enter calls the window's "enter"
--     Escape         calls "escape"
--     up, down       call "walk" with -1 or 1: it chooses the next hero, calling or server
--     left, right    move a slider, or choose beside
--
-- Where there is something to write, it can always be written: neither a click elsewhere nor Tab takes that away.
local pointer = require("pointer")

local Button, Toggle, Slider, InputField = Engine.Button, Engine.Toggle, Engine.Slider, Engine.InputField
local input, key = Engine.Input, Engine.Key

local SKIN, FRAME = "UI/Skin/skin.png", "focus"
-- How far the frame stands out.
local MARGIN = 5
-- A slider's way from end to end, in presses.
local STEPS = 10

-- They lead the hero: to the right, left, up and down.
local WAYS = { { key.D, key.Right }, { key.A, key.Left }, { key.W, key.Up }, { key.S, key.Down } }

-- Whoever plays with his fingers has none.
local keys = { isTouchOnly = false }
-- By keys' names, what stands on them.
local signs = {}
-- The control that was chosen by key, and what shows it.
local chosen, frame

local function choose(control)
    if not IsNull(frame) then Engine.EngineObject.Destroy(frame) end
    chosen, frame = control, nil
    if not control then return end
    if control:GetComponent(InputField) then
        control:GetComponent(InputField):Focus()
        return
    end
    Engine.EventSystem.Current:Select(control.SceneObject)
    frame = Engine.SceneObject(FRAME, Engine.RectTransform, Engine.Image)
    local rect, image = frame.Transform, frame:GetComponent(Engine.Image)
    rect:SetParent(control.Transform, false)
    rect.AnchorMin, rect.AnchorMax = Engine.Vector2(0, 0), Engine.Vector2(1, 1)
    rect.SizeDelta = Engine.Vector2(2 * MARGIN, 2 * MARGIN)
    image.Sprite = Kestrun.KxLuaHelper.LoadSubResource(SKIN, FRAME, Engine.Sprite)
    image.Kind = Engine.ImageKind.Sliced
    image.RaycastTarget = false
end

local function siblings(toggle)
    local group, found = toggle.Group.Transform, {}
    for place = 0, group.ChildCount - 1 do
        local other = group:GetChild(place):GetComponent(Toggle)
        if other and other.Group == toggle.Group then found[#found + 1] = other end
    end
    return found
end

-- All controls below a part, in their order. A choice counts as one, and lists have the arrows.
local function collect(part, found)
    if not part.SceneObject.ActiveSelf or part:GetComponent(Engine.ScrollView) then return found end
    local control = part:GetComponent(Engine.Selectable)
    local toggle = part:GetComponent(Toggle)
    local isOther = toggle and not IsNull(toggle.Group) and not toggle.IsOn
    if control and control.IsInteractable and not isOther then found[#found + 1] = control end
    for place = 0, part.ChildCount - 1 do collect(part:GetChild(place), found) end
    return found
end

local function goOn(window, way)
    local all = collect(window.root, {})
    if #all == 0 then return end
    local from = IsNull(chosen) and window.field or chosen
    local at = way > 0 and 0 or #all + 1
    for place, control in ipairs(all) do
        if control == from then at = place end
    end
    choose(all[(at - 1 + way) % #all + 1])
end

-- What left and right do with the control.
local function moveBy(way)
    local slider, toggle = chosen:GetComponent(Slider), chosen:GetComponent(Toggle)
    if slider then
        slider.Value = slider.Value + way * (slider.Max - slider.Min) / STEPS
    elseif toggle and not IsNull(toggle.Group) then
        local all = siblings(toggle)
        for place, other in ipairs(all) do
            if other == toggle and all[place + way] then
                all[place + way].IsOn = true
                choose(all[place + way])
                return
            end
        end
    end
end

local function press()
    local control = chosen:GetComponent(Button) or chosen:GetComponent(Toggle)
    if control then control:OnPointerClick(Engine.PointerEvent()) end
end

-- Where the player writes, or wrote last. The first field of a new window; false when it has none.
local function findField(window, selected)
    local isInside = not IsNull(selected) and selected.Transform:IsChildOf(window.root)
    local field = isInside and selected:GetComponent(InputField)
    if field then return field end
    if window.field ~= nil then return window.field end
    for _, control in ipairs(collect(window.root, {})) do
        field = control:GetComponent(InputField)
        if field then return field end
    end
    return false
end

-- Keeps to that field, unless a control was chosen by key and nothing is typed.
local function follow(window, selected)
    window.field = findField(window, selected)
    local isWriting = input.Typed:find("%S")
    if not window.field or pointer.isPressed() or not IsNull(chosen) and not isWriting then return end
    if selected == window.field.SceneObject then return end
    choose(nil)
    window.field:Select()
    if isWriting then
        window.field:Focus()
        window.field:OnUpdateSelected()
    end
end

-- How a key is named to the player: a letter by what stands there on his keyboard, for a French one has a Z where others have a W.
function keys.getLabel(name)
    signs[name] = signs[name] or (name:find("^%u$") and input.GetKeySign(key[name]) or name)
    return signs[name]
end

-- Whether letters that the player types become a text, in a window or in the client's own.
function keys.isTyping()
    local selected = Engine.EventSystem.Current.Selected
    return Engine.Gui.IsWriting or not IsNull(selected) and selected.ActiveInHierarchy and selected:GetComponent(InputField) ~= nil
end

local function isAny(codes, isMeant)
    for _, code in ipairs(codes) do
        if isMeant(code) then return true end
    end
    return false
end

-- Whether the player begins to lead him in this frame.
function keys.isMovePressed()
    for _, codes in ipairs(WAYS) do
        if isAny(codes, input.GetKeyDown) then return true end
    end
    return false
end

local function isHeld(way) return isAny(WAYS[way], input.GetKey) and 1 or 0 end

-- How far they lead him to the right and up.
function keys.getMoveDirection() return isHeld(1) - isHeld(2), isHeld(3) - isHeld(4) end

-- Each frame.
function keys.step(window)
    local selected = Engine.EventSystem.Current.Selected
    -- The client itself asks something, above all windows.
    if not IsNull(selected) and not selected.Transform:IsChildOf(window.root.Parent) then return end
    if not IsNull(chosen) and (pointer.wasPressed() or not chosen.Transform:IsChildOf(window.root)) then choose(nil) end
    if input.GetKeyDown(key.Tab) then
        goOn(window, (input.GetKey(key.LeftShift) or input.GetKey(key.RightShift)) and -1 or 1)
        return
    end
    follow(window, selected)

    local isControl = not IsNull(chosen) and not chosen:GetComponent(InputField)
    if isControl and (input.GetKeyDown(key.Enter) or input.GetKeyDown(key.Space)) then
        press()
    elseif isControl and input.GetKeyDown(key.Left) then
        moveBy(-1)
    elseif isControl and input.GetKeyDown(key.Right) then
        moveBy(1)
    elseif window.enter and input.GetKeyDown(key.Enter) then
        window:enter()
    elseif window.escape and input.GetKeyDown(key.Escape) then
        window:escape()
    elseif window.walk and input.GetKeyDown(key.Up) then
        window:walk(-1)
    elseif window.walk and input.GetKeyDown(key.Down) then
        window:walk(1)
    end
end

return keys
