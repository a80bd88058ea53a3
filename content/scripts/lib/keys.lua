-- Handles the keys of the top window, so that each window can be used without a mouse:
--
--     Tab            selects the next control, or the previous one with Shift. A frame shows which one is selected
--     Enter, Space   press the selected control. If none is selected, Enter calls the window's function "enter"
--     Escape         calls the window's function "escape"
--     up, down       call the window's function "selectNext" with -1 or 1, for example to select a hero or a server
--     left, right    move a slider, or change a choice
--
-- If a window has fields for texts, the player can always type: neither a click elsewhere nor Tab prevents that.
-- The module also knows the keys that move the hero.
local pointer = require("pointer")

local Button, Toggle, Slider, InputField = Engine.Button, Engine.Toggle, Engine.Slider, Engine.InputField
local input, key = Engine.Input, Engine.Key

-- The image of the frame around the selected control.
local SKIN, FRAME_IMAGE = "UI/Skin/skin.png", "focus"
-- How far the frame reaches beyond the control, in design units.
local FRAME_MARGIN = 5
-- A slider moves from one end to the other with this many presses.
local SLIDER_STEPS = 10

-- The keys that move the hero, by direction.
local MOVE_KEYS = {
    right = { key.D, key.Right }, left = { key.A, key.Left }, up = { key.W, key.Up }, down = { key.S, key.Down },
}

-- "isTouchOnly" is true as soon as the player has touched the screen. Texts don't mention any keys then.
local keys = { isTouchOnly = false }
-- What is printed on each key, by its name.
local labels = {}
-- The control that the player has selected by key, and the frame around it.
local selectedControl, frame

local function createFrame(control)
    frame = Engine.SceneObject(FRAME_IMAGE, Engine.RectTransform, Engine.Image)
    local rect, image = frame.Transform, frame:GetComponent(Engine.Image)
    rect:SetParent(control.Transform, false)
    rect.AnchorMin, rect.AnchorMax = Engine.Vector2(0, 0), Engine.Vector2(1, 1)
    rect.SizeDelta = Engine.Vector2(2 * FRAME_MARGIN, 2 * FRAME_MARGIN)
    image.Sprite = Kestrun.KxLuaHelper.LoadSubResource(SKIN, FRAME_IMAGE, Engine.Sprite)
    image.Kind = Engine.ImageKind.Sliced
    image.RaycastTarget = false
end

-- Selects a control, or none with nil.
local function selectControl(control)
    if not IsNull(frame) then Engine.EngineObject.Destroy(frame) end
    selectedControl, frame = control, nil
    if not control then return end
    -- Fields for texts show by themselves that they are selected.
    if control:GetComponent(InputField) then
        control:GetComponent(InputField):Focus()
        return
    end
    Engine.EventSystem.Current:Select(control.SceneObject)
    createFrame(control)
end

-- Returns all toggles in the group of a toggle, in their order.
local function getGroupMembers(toggle)
    local group, members = toggle.Group.Transform, {}
    for index = 0, group.ChildCount - 1 do
        local other = group:GetChild(index):GetComponent(Toggle)
        if other and other.Group == toggle.Group then members[#members + 1] = other end
    end
    return members
end

-- Adds all controls in a part of the window to a list, in their order. Of a group of toggles only the active one is added. Lists are left
-- out, because they have keys of their own.
local function collectControls(part, found)
    if not part.SceneObject.ActiveSelf or part:GetComponent(Engine.ScrollView) then return found end
    local control = part:GetComponent(Engine.Selectable)
    local toggle = part:GetComponent(Toggle)
    local isInactiveInGroup = toggle and not IsNull(toggle.Group) and not toggle.IsOn
    if control and control.IsInteractable and not isInactiveInGroup then found[#found + 1] = control end
    for index = 0, part.ChildCount - 1 do collectControls(part:GetChild(index), found) end
    return found
end

-- Selects the next control of a window (1) or the previous one (-1).
local function selectNextControl(window, direction)
    local controls = collectControls(window.root, {})
    if #controls == 0 then return end
    local current = IsNull(selectedControl) and window.field or selectedControl
    local currentIndex = direction > 0 and 0 or #controls + 1
    for index, control in ipairs(controls) do
        if control == current then currentIndex = index end
    end
    selectControl(controls[(currentIndex - 1 + direction) % #controls + 1])
end

-- Moves the selected slider, or selects the toggle on the left (-1) or on the right (1).
local function changeSelectedControl(direction)
    local slider, toggle = selectedControl:GetComponent(Slider), selectedControl:GetComponent(Toggle)
    if slider then
        slider.Value = slider.Value + direction * (slider.Max - slider.Min) / SLIDER_STEPS
    elseif toggle and not IsNull(toggle.Group) then
        local members = getGroupMembers(toggle)
        for index, other in ipairs(members) do
            local neighbour = members[index + direction]
            if other == toggle and neighbour then
                neighbour.IsOn = true
                selectControl(neighbour)
                return
            end
        end
    end
end

local function pressSelectedControl()
    local control = selectedControl:GetComponent(Button) or selectedControl:GetComponent(Toggle)
    if control then control:OnPointerClick(Engine.PointerEvent()) end
end

-- Returns the field in which the player types or has typed last. In a new window this is the first one. Returns false if the window has
-- no fields. "window.field" is the result of the last call, and nil before the first one.
local function findField(window, selected)
    local isInWindow = not IsNull(selected) and selected.Transform:IsChildOf(window.root)
    local field = isInWindow and selected:GetComponent(InputField)
    if field then return field end
    if window.field ~= nil then return window.field end
    for _, control in ipairs(collectControls(window.root, {})) do
        field = control:GetComponent(InputField)
        if field then return field end
    end
    return false
end

-- Selects the window's field again if something else is selected, so that the player can type at any time. A control that the player
-- has selected by key stays selected until they type.
local function keepFieldSelected(window, selected)
    window.field = findField(window, selected)
    local isTyping = input.Typed:find("%S")
    local hasSelectedControl = not IsNull(selectedControl) and not isTyping
    if not window.field or pointer.isPressed() or hasSelectedControl then return end
    if selected == window.field.SceneObject then return end
    selectControl(nil)
    window.field:Select()
    if isTyping then
        -- The field must also get the letters that the player has typed in this frame.
        window.field:Focus()
        window.field:OnUpdateSelected()
    end
end

-- Returns what is printed on a key. Keyboards differ: for example, a French one has a Z where others have a W.
function keys.getLabel(name)
    if not labels[name] then
        local isLetter = name:find("^%u$")
        labels[name] = isLetter and input.GetKeySign(key[name]) or name
    end
    return labels[name]
end

-- Returns whether the player is typing a text, in a window or in a panel for developers.
function keys.isTyping()
    local selected = Engine.EventSystem.Current.Selected
    local isInField = not IsNull(selected) and selected.ActiveInHierarchy and selected:GetComponent(InputField) ~= nil
    return Engine.Gui.IsWriting or isInField
end

-- Returns whether a condition such as "input.GetKeyDown" is true for one of several keys.
local function isAny(codes, condition)
    for _, code in ipairs(codes) do
        if condition(code) then return true end
    end
    return false
end

-- Returns whether the player has pressed a key that moves the hero in this frame.
function keys.isMovePressed()
    for _, codes in pairs(MOVE_KEYS) do
        if isAny(codes, input.GetKeyDown) then return true end
    end
    return false
end

-- Returns 1 if the player holds a key that moves the hero in a direction, and otherwise 0.
local function getMove(direction) return isAny(MOVE_KEYS[direction], input.GetKey) and 1 or 0 end

-- Returns in which direction the player moves the hero by key: to the right and upwards, each from -1 to 1.
function keys.getMoveDirection() return getMove("right") - getMove("left"), getMove("up") - getMove("down") end

-- Handles the keys of a window. Called in each frame for the top window.
function keys.step(window)
    local selected = Engine.EventSystem.Current.Selected
    -- If the client itself shows a question above all windows, the keys are for that.
    if not IsNull(selected) and not selected.Transform:IsChildOf(window.root.Parent) then return end

    local isOutdated = not IsNull(selectedControl) and
        (pointer.wasPressed() or not selectedControl.Transform:IsChildOf(window.root))
    if isOutdated then selectControl(nil) end
    if input.GetKeyDown(key.Tab) then
        local isShiftHeld = input.GetKey(key.LeftShift) or input.GetKey(key.RightShift)
        selectNextControl(window, isShiftHeld and -1 or 1)
        return
    end
    keepFieldSelected(window, selected)

    local isControl = not IsNull(selectedControl) and not selectedControl:GetComponent(InputField)
    if isControl and (input.GetKeyDown(key.Enter) or input.GetKeyDown(key.Space)) then
        pressSelectedControl()
    elseif isControl and input.GetKeyDown(key.Left) then
        changeSelectedControl(-1)
    elseif isControl and input.GetKeyDown(key.Right) then
        changeSelectedControl(1)
    elseif window.enter and input.GetKeyDown(key.Enter) then
        window:enter()
    elseif window.escape and input.GetKeyDown(key.Escape) then
        window:escape()
    elseif window.selectNext and input.GetKeyDown(key.Up) then
        window:selectNext(-1)
    elseif window.selectNext and input.GetKeyDown(key.Down) then
        window:selectNext(1)
    end
end

return keys
