-- Windlings can steal items that were meant for the hero. The item flies to the thief, which has the item's icon above
-- it from then on. If the hero could wear the item, arrows lead to the thief. For other items, there is only a message at
-- the edge of the screen. When the hero or another player defeats the thief, the item flies back. A thief that has
-- robbed another player also has an icon, with that player's name.
local arrows = require("play.arrows")
local entities = require("entities")
local caption = require("caption")
local design = require("design")
local events = require("events")
local hint = require("hint")
local messages = require("messages")
local outfits = require("outfits")
local routines = require("routines")
local server = require("server")
local sounds = require("sounds")
local tables = require("tables")
local target = require("play.target")
local texts = require("texts")
local items = require("play.items")

local wrapper = Kestrun.KxLuaWrapper
-- How the item flies, as the client's class "KxTrack" describes paths: straight to its target (11), independent of its own
-- direction (true). The speed is 3 at first, and increases by 10 in each second. The path ends 0.8 metres before the
-- target. The zeros are an unused value and no maximum speed.
local FLIGHT_PATH = "[[11, true], [3, 10, 0, 0.8, 0]]"
-- The server sends positions in hundredths of a metre.
local POSITION_SCALE = 100
-- The numbers of the client for HUD meshes that consist of images, and for images that are stretched.
local IMAGES, STRETCHED = 1, 1
-- The sign above a thief, in units of the design: a tile with an icon on it, above the name.
local TILE_SIZE, ICON_SIZE, TILE_HEIGHT = 40, 30, 32
-- The name of the robbed player above that: its font size, the gap below it, and its colour.
local FONT_SIZE, GAP, BLUE = 13, 3, Engine.Color(0.76, 0.89, 1, 1)
-- Metres from a thief within which no arrows are needed if the hero can reach it.
local NEAR_DISTANCE = 9
-- Seconds for which Odo talks about a caught thief.
local NEWS_DURATION = 600

-- The stolen items by the IDs of the thieves: "icon", "signs", the HUD meshes above the thief, "owner", the name of the
-- robbed player, or nil if the item was the hero's, and "isHeroGear", whether the hero could wear it.
local stolenItems = {}
local isShowingArrows = false
-- When a thief was caught last, and the name of the player who did it. Nil if it was the hero.
local catchTime, catcher = -NEWS_DURATION, nil

local thieves = {}

-- Returns whether a thief has stolen something that the hero could wear.
function thieves.haveHeroGear()
    for _, item in pairs(stolenItems) do
        if item.isHeroGear then return true end
    end
    return false
end

local function isNews() return Engine.Time.RealNow < catchTime + NEWS_DURATION end

-- Returns whether the hero has caught a thief lately.
function thieves.hasHeroCaughtOne() return isNews() and not catcher end

-- Returns the name of another player who has caught a thief lately, or nil.
function thieves.getCatcher() return isNews() and catcher or nil end

-- Must be called when Odo has talked about it, or about something more important.
function thieves.forgetNews() catchTime = -NEWS_DURATION end

-- Shows how an item flies to the entity "eid" of an event: to the thief, or back to the hero.
local function showFlight(event)
    local position = Engine.Vector3(event.pos.x / POSITION_SCALE, event.pos.y / POSITION_SCALE, event.pos.z / POSITION_SCALE)
    local loot = tables.row("goods_type", event.itemId).lootId
    -- The item is thrown up, falls down at the same position, and only then flies to the entity.
    local startPosition, groundPosition, count = position, position, 1
    wrapper.CreateLootEntity(loot, startPosition, FLIGHT_PATH, groundPosition, event.eid, event.itemId, count)
end

local function getItemName(event) return texts.called(tables.row("goods_type", event.itemId).name) end

local function createImage(thief, sheet, name, size)
    local mesh = wrapper.CreateEntityHudMesh("mark", thief.id, IMAGES, Engine.TextAlign.LowerCenter)
    local scale = design.getWorldScale()
    local image = Kestrun.KxLuaHelper.LoadSubResource(sheet, name, Engine.Sprite)
    wrapper.SetHudMeshPixelOffset(mesh, 0, (TILE_HEIGHT + (TILE_SIZE - size) / 2) * scale)
    wrapper.AddSpriteMeshSprite(mesh, image, STRETCHED, size * scale, size * scale, 0, 0, 1)
    return mesh
end

local function createOwnerName(thief, owner)
    local mesh = caption.create("mark", thief.id)
    caption.setText(mesh, texts.ownerMark:format(owner), BLUE, FONT_SIZE, TILE_HEIGHT + TILE_SIZE + GAP)
    return mesh
end

local function addSigns(thief)
    local item = stolenItems[thief.id]
    item.signs = {
        createImage(thief, "UI/Skin/skin.png", "slot", TILE_SIZE),
        createImage(thief, "UI/Skin/icons.png", item.icon, ICON_SIZE),
    }
    if item.owner then item.signs[3] = createOwnerName(thief, item.owner) end
    -- The module "play.combatText" shows damage above the signs.
    thief.signHeight = TILE_HEIGHT + TILE_SIZE
end

local function removeSigns(id)
    local item = stolenItems[id]
    for _, mesh in ipairs(item and item.signs or {}) do wrapper.DestroyHudMesh(mesh) end
    if entities.all[id] then entities.all[id].signHeight = nil end
end

-- Returns the topic of the messages about a thief, see the module "messages".
local function getTopic(id) return "thief " .. id end

local function removeItem(id)
    removeSigns(id)
    stolenItems[id] = nil
    messages.remove(getTopic(id))
end

-- Returns the nearest thief that has something for the hero to wear, or nil.
local function findNearest(hero)
    local nearest
    for id, item in pairs(stolenItems) do
        local thief = item.isHeroGear and entities.all[id]
        if thief and (not nearest or entities.getDistance(hero, thief) < entities.getDistance(hero, nearest)) then nearest = thief end
    end
    return nearest
end

-- A routine that shows arrows to the nearest thief, until no thief has something for the hero to wear.
local function showArrows()
    if isShowingArrows then return end
    isShowingArrows = true
    arrows.showPath(thieves.haveHeroGear, function(hero)
        local thief = findNearest(hero)
        -- On a long way to the thief, the hero would otherwise lose its target.
        target.keep(thief)
        if not thief then return nil end
        local needsArrows = entities.getDistance(hero, thief) > NEAR_DISTANCE or not target.canReach(thief)
        return needsArrows and thief or nil
    end)
    isShowingArrows = false
end

-- Tells the player that a thief has just stolen an item of the hero.
local function announceTheft(event, isGear)
    showFlight(event)
    if isGear then
        hint.showImportant(texts.itemStolen:format(getItemName(event)))
        return
    end
    local icon, seconds = messages.getIcon(items.getIcon(event.itemId)), nil
    messages.add(texts.healingItemStolen:format(icon, getItemName(event)), seconds, getTopic(event.eid))
end

-- A thief ("eid") has stolen an item of the hero.
server.listen("Stolen", function(event)
    removeItem(event.eid)
    local isGear = outfits.canWear(event.itemId)
    -- Without a position, this happened before the hero went to another place and came back.
    local isNew = event.pos ~= nil
    if isNew then announceTheft(event, isGear) end
    stolenItems[event.eid] = { icon = items.getIcon(event.itemId), isHeroGear = isGear }
    local thief = entities.all[event.eid]
    if thief then
        if isNew and isGear then target.suggest(thief) end
        addSigns(thief)
    end
    if isGear then routines.start(showArrows) end
end)

-- A thief ("thief") was defeated, and its item flies to its owner ("eid"). "friend" is the other player who was involved:
-- the one who has defeated the thief of the hero's item, or the owner of the item if the hero has defeated the thief.
server.listen("WonBack", function(event)
    local hasFriend = (event.friend or "") ~= ""
    local friend = hasFriend and texts.short(event.friend) or nil
    local isHeroItem = event.eid == entities.heroId
    catchTime, catcher = Engine.Time.RealNow, isHeroItem and friend or nil
    showFlight(event)
    removeItem(event.thief)
    sounds.play("confirm")

    local text = texts.itemReturned
    if friend then text = isHeroItem and texts.itemReturnedBy or texts.itemReturnedFor end
    hint.showImportant(text:format(getItemName(event), friend))
end)

-- A thief ("eid") has robbed another player, or, without an item, was defeated.
server.listen("Robbed", function(event)
    removeItem(event.eid)
    if event.itemId == 0 then return end
    local name, icon = texts.short(event.name), items.getIcon(event.itemId)
    stolenItems[event.eid] = { icon = icon, owner = name }
    if entities.all[event.eid] then addSigns(entities.all[event.eid]) end
    local text, seconds = messages.getIcon(icon) .. " " .. texts.playerRobbed:format(name), nil
    messages.add(text, seconds, getTopic(event.eid))
end)

-- The client removes the signs together with the entity. A thief that is far away comes back later.
events.listen(events.ENTITY_REMOVED, function(id)
    if stolenItems[id] then stolenItems[id].signs = nil end
end)
events.listen(events.ENTITY_ADDED, function(id)
    if stolenItems[id] then addSigns(entities.all[id]) end
end)
events.listen(events.RESIZED, function()
    for id in pairs(stolenItems) do
        if entities.all[id] then
            removeSigns(id)
            addSigns(entities.all[id])
        end
    end
end)
events.listen(events.SCENE_CHANGE, function()
    for id in pairs(stolenItems) do messages.remove(getTopic(id)) end
    stolenItems = {}
end)
-- The player may choose another hero.
events.listen(events.ROLE_WINDOW, thieves.forgetNews)

return thieves
