-- Everybody's name above his head, also that of what lies there to be taken, and what life he has left once he was hurt.
local entities = require("entities")
local caption = require("caption")
local data = require("data")
local design = require("design")
local events = require("events")
local settings = require("settings")
local items = require("play.items")

local wrapper, helper = Kestrun.KxLuaWrapper, Kestrun.KxLuaHelper
-- By these numbers the client knows what hangs there and how.
local PICTURES, STRETCHED = 1, 1
local SKIN = "UI/Skin/skin.png"

-- In units of the design.
local SIZE = 15
local BAR = { width = 58, height = 7, edge = 1.5 }
-- The name stays where it is when the bar comes.
local ABOVE_BAR = 9

local NAMES = {
    [entities.HERO] = Engine.Color(1, 0.95, 0.84, 1),
    [entities.PLAYER] = Engine.Color(0.76, 0.89, 1, 1),
    [entities.NPC] = Engine.Color(1, 0.86, 0.55, 1),
    [entities.PET] = Engine.Color(0.83, 0.93, 0.73, 1),
    [entities.DEPUTY] = Engine.Color(0.76, 0.89, 1, 1),
    [entities.MONSTER] = Engine.Color(1, 0.8, 0.68, 1),
    [entities.DROP] = Engine.Color(1, 0.86, 0.55, 1),
}

-- The names and bars, by whose they are.
local names, bars = {}, {}

local nameplates = {}

-- Who guards a place has his name and life in the window. What lies there for others only confuses.
local function colorOf(entity)
    return not entity.isBare and not entities.isGuardian(entity) and items.isAvailable(entity) and NAMES[entity.kind] or nil
end

-- When frames take too long, only strangers lose theirs: friends, and whom one looks for, keep them.
local function isNamed(entity)
    if settings.get("showNames") == 0 then return false end
    return not settings.isLowered("showNames") or entity.kind ~= entities.PLAYER or Kestrun.SceneHelper.IsHeroTeamMember(entity.id)
end

local function sprite(name)
    return helper.LoadSubResource(SKIN, name, Engine.Sprite)
end

local function write(name, entity) caption.setText(name, entities.getDisplayName(entity), colorOf(entity), SIZE, ABOVE_BAR) end

local function hang(entity)
    if not colorOf(entity) or entity.name == "" then return end
    local name = caption.create("name", entity.id)
    write(name, entity)
    wrapper.ShowHudMesh(name, isNamed(entity))
    names[entity.id] = name
end

local function addBar(entity)
    local bar = wrapper.CreateEntityHudMesh("life", entity.id, PICTURES, Engine.TextAlign.LowerCenter)
    wrapper.SetHudMeshPixelOffset(bar, 0, 0)
    local scale = design.getWorldScale()
    local wide, high, edge = BAR.width * scale, BAR.height * scale, BAR.edge * scale
    wrapper.AddSpriteMeshSprite(bar, sprite("life_track"), STRETCHED, wide, high, 0, 0, 1)
    wrapper.AddSpriteMeshSprite(bar, sprite(entity.kind == entities.MONSTER and "life_foe" or "life_friend"), STRETCHED,
        wide - 2 * edge, high - 2 * edge, 0, edge, 1)
    return bar
end

local function showLife(record)
    local entity = entities.all[record.id]
    if not entity or not colorOf(entity) or not entity.hp or not entity.hpMax then return end
    local isHurt = not entities.isDefeated(entity) and entity.hp < entity.hpMax
    if not bars[entity.id] then
        if not isHurt then return end
        bars[entity.id] = addBar(entity)
    end
    wrapper.ShowHudMesh(bars[entity.id], isHurt)
    wrapper.SetSpriteFillAmount(bars[entity.id], 1, entity.hp / entity.hpMax)
end

local function forget(id) names[id], bars[id] = nil, nil end

-- Who plays a part in a story is nobody by himself, and nothing hangs above him any more.
function nameplates.remove(entity)
    wrapper.DestroyEntityHudMeshes(entity.id)
    forget(entity.id)
    entity.isBare = true
end

events.listen(events.ENTITY_ADDED, function(id)
    forget(id)
    hang(entities.all[id])
end)
events.listen(events.ENTITY_REMOVED, forget)

local function show()
    for id, name in pairs(names) do wrapper.ShowHudMesh(name, isNamed(entities.all[id])) end
    for id in pairs(bars) do showLife({ id = id }) end
end

-- One name, for as long as the player hasn't switched off all of them.
function nameplates.setShown(entity, isShown)
    if names[entity.id] then wrapper.ShowHudMesh(names[entity.id], isShown and isNamed(entity)) end
end

-- Behind the menu, and in a story, nothing hangs above anybody.
function nameplates.setCovered(isCovered)
    local camera = Engine.SceneObject.Find("HudCamera")
    if camera then camera:GetComponent(Engine.Camera).Enabled = not isCovered end
    show()
end

-- The player has switched them on or off, or the client can't bear so many.
events.listen(events.NAMES_CHANGED, show)
-- What others have hung there is theirs.
events.listen(events.RESIZED, function()
    for id, name in pairs(names) do write(name, entities.all[id]) end
    local old = bars
    bars = {}
    for id, bar in pairs(old) do
        wrapper.DestroyHudMesh(bar)
        showLife({ id = id })
    end
end)
events.listen(events.SCENE_CHANGE, function() names, bars = {}, {} end)

local function showRiders(record)
    if not record.driverId then return end
    for _, id in ipairs({ record.id, record.driverId }) do
        if names[id] then write(names[id], entities.all[id]) end
    end
end

for _, kind in ipairs({ data.HERO, data.ENTITY }) do
    data.listen(kind, showLife)
    data.listen(kind, showRiders)
end

return nameplates
