-- Names above entities and items, and health bars above entities that are hurt.
local entities = require("entities")
local caption = require("caption")
local data = require("data")
local design = require("design")
local events = require("events")
local settings = require("settings")
local texts = require("texts")
local items = require("play.items")

local wrapper, helper = Kestrun.KxLuaWrapper, Kestrun.KxLuaHelper
-- The numbers of the client for HUD meshes that consist of images, and for images that are stretched.
local IMAGES, STRETCHED = 1, 1
local SKIN = "UI/Skin/skin.png"

-- All sizes are in units of the design.
local FONT_SIZE = 15
local BAR = { width = 58, height = 7, border = 1.5 }
-- The height of the name above the health bar. The name is always there, also without a bar.
local NAME_HEIGHT = 9

local COLORS = {
    [entities.HERO] = Engine.Color(1, 0.95, 0.84, 1),
    [entities.PLAYER] = Engine.Color(0.76, 0.89, 1, 1),
    [entities.NPC] = Engine.Color(1, 0.86, 0.55, 1),
    [entities.PET] = Engine.Color(0.83, 0.93, 0.73, 1),
    [entities.DEPUTY] = Engine.Color(0.76, 0.89, 1, 1),
    [entities.MONSTER] = Engine.Color(1, 0.8, 0.68, 1),
    [entities.DROP] = Engine.Color(1, 0.86, 0.55, 1),
}

-- The HUD meshes of names and health bars, by the IDs of their entities.
local names, bars = {}, {}

local nameplates = {}

-- Returns whether an entity can have a name and a health bar above it. Those of a guardian are in a window.
local function canHavePlate(entity)
    if entity.isActor or entities.isGuardian(entity) then return false end
    return COLORS[entity.kind] ~= nil and (items.isAvailable(entity) or entity.ownerName ~= nil)
end

-- Returns whether the settings allow the name. If frames take too long, the client lowers the setting. Then only
-- strangers lose their names.
local function isNameAllowed(entity)
    if settings.get("showNames") == 0 then return false end
    local isPlayer = entity.kind == entities.PLAYER
    return not settings.isLowered("showNames") or not isPlayer or Kestrun.SceneHelper.IsHeroTeamMember(entity.id)
end

local function loadImage(name) return helper.LoadSubResource(SKIN, name, Engine.Sprite) end

local function setName(mesh, entity)
    local text, color = entities.getDisplayName(entity), COLORS[entity.kind]
    -- The name of another player's item also says whose it is.
    if entity.ownerName then text, color = texts.itemOfPlayer:format(entity.ownerName, entity.name), COLORS[entities.PLAYER] end
    caption.setText(mesh, text, color, FONT_SIZE, NAME_HEIGHT)
end

local function addName(entity)
    -- Pets have an owner, too.
    local isOthersItem = entity.kind == entities.DROP and not items.isAvailable(entity)
    local owner = isOthersItem and entities.all[entity.owner]
    entity.ownerName = owner and owner.name or nil
    if not canHavePlate(entity) or entity.name == "" then return end
    local mesh = caption.create("name", entity.id)
    setName(mesh, entity)
    wrapper.ShowHudMesh(mesh, isNameAllowed(entity))
    names[entity.id] = mesh
end

local function createBar(entity)
    local mesh = wrapper.CreateEntityHudMesh("life", entity.id, IMAGES, Engine.TextAlign.LowerCenter)
    wrapper.SetHudMeshPixelOffset(mesh, 0, 0)
    local scale = design.getWorldScale()
    local width, height, border = BAR.width * scale, BAR.height * scale, BAR.border * scale
    -- The last arguments are the offset to the right and upwards, and which part of the image is visible.
    wrapper.AddSpriteMeshSprite(mesh, loadImage("life_track"), STRETCHED, width, height, 0, 0, 1)
    local fill = entity.kind == entities.MONSTER and "life_foe" or "life_friend"
    wrapper.AddSpriteMeshSprite(mesh, loadImage(fill), STRETCHED, width - 2 * border, height - 2 * border, 0, border, 1)
    return mesh
end

local function updateBar(id)
    local entity = entities.all[id]
    if not entity or not canHavePlate(entity) or not entity.hp or not entity.hpMax then return end
    local isHurt = not entities.isDefeated(entity) and entity.hp < entity.hpMax
    if not bars[id] then
        if not isHurt then return end
        bars[id] = createBar(entity)
    end
    wrapper.ShowHudMesh(bars[id], isHurt)
    wrapper.SetSpriteFillAmount(bars[id], 1, entity.hp / entity.hpMax)
end

local function forget(id) names[id], bars[id] = nil, nil end

-- Removes everything above an entity that plays a part in a story.
function nameplates.remove(entity)
    wrapper.DestroyEntityHudMeshes(entity.id)
    forget(entity.id)
    entity.isActor = true
end

-- The client has already removed what was above an old entity with this ID.
events.listen(events.ENTITY_ADDED, function(id)
    forget(id)
    addName(entities.all[id])
end)
events.listen(events.ENTITY_REMOVED, forget)

local function updateAll()
    for id, mesh in pairs(names) do wrapper.ShowHudMesh(mesh, isNameAllowed(entities.all[id])) end
    for id in pairs(bars) do updateBar(id) end
end

-- Shows or hides a single name. It stays hidden if the player has turned off all names.
function nameplates.setShown(entity, isShown)
    local mesh = names[entity.id]
    if mesh then wrapper.ShowHudMesh(mesh, isShown and isNameAllowed(entity)) end
end

-- Hides everything above entities while the menu or a story covers the game, or shows it again.
function nameplates.setCovered(isCovered)
    local camera = Engine.SceneObject.Find("HudCamera")
    if camera then camera:GetComponent(Engine.Camera).Enabled = not isCovered end
    updateAll()
end

events.listen(events.NAMES_CHANGED, updateAll)
events.listen(events.RESIZED, function()
    for id, mesh in pairs(names) do setName(mesh, entities.all[id]) end
    local oldBars = bars
    bars = {}
    for id, mesh in pairs(oldBars) do
        wrapper.DestroyHudMesh(mesh)
        updateBar(id)
    end
end)
events.listen(events.SCENE_CHANGE, function() names, bars = {}, {} end)

local function updateName(id)
    if names[id] then setName(names[id], entities.all[id]) end
end

for _, kind in ipairs({ data.HERO, data.ENTITY }) do
    data.listen(kind, function(record) updateBar(record.id) end)
    -- A driver's name also has the passenger's.
    data.listen(kind, function(record)
        if not record.driverId then return end
        updateName(record.id)
        updateName(record.driverId)
    end)
end

return nameplates
