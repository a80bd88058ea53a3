-- What falls to the ground and flies on to somebody has its name above it, as long as it lies there.
local entities = require("entities")
local events = require("events")
local tables = require("tables")
local texts = require("texts")

-- There the client moves what is called by a thing's id.
local LABEL, PARENT = "UI/Parts/plate.prefab", "UICamera/ModelLayer/ScreenSpriteWindow/TitleSprite"

-- The ids of the things that have one.
local labelled = {}

local function remove(id)
    if not labelled[id] then return end
    labelled[id] = nil
    local parent = Engine.SceneObject.Find(PARENT)
    local label = parent and parent.Transform:Find(tostring(id))
    if label then Engine.EngineObject.Destroy(label.SceneObject) end
end

events.listen(events.ENTITY_ADDED, function(id)
    local thing = entities.all[id]
    if thing.kind ~= entities.LOOT then return end
    local label = Kestrun.KxLuaHelper.LoadGoInstance(LABEL)
    label.Name = tostring(id)
    label:GetComponent(Engine.Text).Value = texts.called(tables.row("loot_type", thing.row).name)
    label.Transform:SetParent(Engine.SceneObject.Find(PARENT).Transform, false)
    labelled[id] = true
end)
events.listen(events.ENTITY_REMOVED, remove)
events.listen(events.SCENE_CHANGE, function()
    for id in pairs(labelled) do remove(id) end
end)
