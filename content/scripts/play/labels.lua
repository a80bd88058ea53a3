-- Names above loot that falls to the ground and then flies to an entity.
local entities = require("entities")
local events = require("events")
local tables = require("tables")
local texts = require("texts")

local LABEL = "UI/Parts/plate.prefab"
-- The object in the interface to which all labels belong. The name of a label is the ID of its loot. The client finds the
-- loot by that, and moves the label above it.
local PARENT = "UICamera/ModelLayer/ScreenSpriteWindow/TitleSprite"

-- The IDs of the loot that has a label.
local labelled = {}

local function removeLabel(id)
    if not labelled[id] then return end
    labelled[id] = nil
    local parent = Engine.SceneObject.Find(PARENT)
    local label = parent and parent.Transform:Find(tostring(id))
    if label then Engine.EngineObject.Destroy(label.SceneObject) end
end

events.listen(events.ENTITY_ADDED, function(id)
    local loot = entities.all[id]
    if loot.kind ~= entities.LOOT then return end
    local label = Kestrun.KxLuaHelper.LoadGoInstance(LABEL)
    label.Name = tostring(id)
    label:GetComponent(Engine.Text).Value = texts.called(tables.row("loot_type", loot.row).name)
    label.Transform:SetParent(Engine.SceneObject.Find(PARENT).Transform, false)
    labelled[id] = true
end)
events.listen(events.ENTITY_REMOVED, removeLabel)
events.listen(events.SCENE_CHANGE, function()
    for id in pairs(labelled) do removeLabel(id) end
end)
