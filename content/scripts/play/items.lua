-- Items on the ground, and plants. The hero bends down to take them, and the server reports when the hero has them. The
-- hero puts on what it can wear. Everything else heals it.
local bending = require("play.bending")
local entities = require("entities")
local clicks = require("clicks")
local loadingScreen = require("loadingScreen")
local data = require("data")
local effects = require("effects")
local events = require("events")
local gear = require("gear")
local hint = require("hint")
local outfits = require("outfits")
local messages = require("messages")
local combatText = require("play.combatText")
local place = require("place")
local recovery = require("play.recovery")
local routines = require("routines")
local server = require("server")
local sounds = require("sounds")
local tables = require("tables")
local texts = require("texts")

local wrapper = Kestrun.KxLuaWrapper
-- The part of its health that a hero gets back.
local HEALED_PART = tables.parameter("goodsRefresh")
-- For clicks on an item on the ground, in metres: from the ground to its middle, and the radius around that.
local MIDDLE_HEIGHT, CLICK_RADIUS = 0.2, 0.5
-- Rows of the table "effect".
local PICKED_UP_EFFECT, HEALING_EFFECT, PETALS_EFFECT, GLITTER_EFFECT = 43, 42, 44, 50
-- Icons by the models of items.
local ICONS = {
    [72] = "hat", [62] = "hat_ranger", [63] = "hat_captain", [64] = "hat_hero",
    [71] = "spear", [65] = "spear_gale", [66] = "spear_thunder", [67] = "spear_dawn",
    [75] = "bow", [68] = "bow_gale", [69] = "bow_thunder", [70] = "bow_dawn",
    [73] = "feather", [74] = "horn", [76] = "kite", [81] = "skybell",
}

-- Metres from a player who bends down to the item that the player takes.
local TAKING_DISTANCE = 3

local items = {}
-- The items and plants in the scene by their IDs: position (x, y, z), "isPlant", and "glitter", the ID of the effect on
-- it.
local itemPositions = {}

-- Returns the icon of an item. An item's ID is the number of its row in the table "goods_type".
function items.getIcon(itemId) return ICONS[tables.row("goods_type", itemId).modelId] end

-- Returns the ID of the item that the hero gets from an item on the ground or from a plant.
local function getItemId(entity)
    if entity.kind == entities.PLANT then return tables.row("plant", entity.row).crop end
    return entity.row
end

-- Returns whether an item would only heal the hero, who isn't hurt.
function items.isUseless(entity)
    local hero = entities.getHero()
    local isWearable = entity.kind == entities.DROP and tables.row("magical_list", entity.row)
    local heals = entity.kind == entities.PLANT or entity.kind == entities.DROP and not isWearable
    return heals and (hero.hp or hero.hpMax) >= hero.hpMax
end

-- Tells the player why the hero doesn't take such an item.
function items.explainUseless(entity)
    local icon = messages.getIcon(items.getIcon(getItemId(entity)))
    messages.add(texts.itemCanWait:format(icon, entity.name))
end

function items.take(entity)
    if items.isUseless(entity) then items.explainUseless(entity) else bending.start(entity, "take") end
end

-- Returns the item on the ground that the player has clicked, or nil. The arguments are the position on the ground
-- behind the pointer. Items that the hero can take come before those of other players.
function items.findClicked(x, y, z)
    local found
    for _, entity in pairs(entities.all) do
        local isItem = entity.kind == entities.DROP
        if isItem and clicks.passesNear(x, y, z, entity.x, entity.y + MIDDLE_HEIGHT, entity.z, CLICK_RADIUS) then
            if items.isAvailable(entity) then return entity end
            found = entity
        end
    end
    return found
end

-- Returns whether an entity belongs to nobody else.
function items.isAvailable(entity) return (entity.owner or 0) == 0 or entity.owner == entities.heroId end

-- The server brings an item that the hero has left behind in the previous place.
local function showLateItem(itemId)
    routines.start(function()
        loadingScreen.waitForScene()
        local name = texts.called(tables.row("goods_type", itemId).name)
        hint.showImportant(texts.itemBrought:format(name, gear.describeItem(itemId)))
        sounds.play("picked")
    end)
end

-- Tells the player about an item that the hero has got. "healing" is how much health the hero got back.
local function showItem(itemId, isWorn, healing)
    local name = texts.called(tables.row("goods_type", itemId).name)
    if isWorn then
        hint.showImportant(texts.itemWorn:format(name, gear.describeItem(itemId)))
        return
    end
    local text = healing > 0 and texts.itemHealed or texts.itemNotNeeded
    -- The hero may have got back a stolen item for another player, whose hero has a different calling.
    local isForOtherCalling = tables.row("magical_list", itemId) ~= nil
    if isForOtherCalling then text = texts.itemForOtherCalling end
    messages.add(text:format(messages.getIcon(items.getIcon(itemId)), name, healing))
end

server.listen("Got", function(event)
    if event.isLate then
        showLateItem(event.itemId)
        return
    end

    local isWorn = outfits.canWear(event.itemId)
    local healing = event.life or 0
    if not isWorn and place.isClientControlled() then healing = recovery.heal(HEALED_PART) end
    showItem(event.itemId, isWorn, healing)
    if healing > 0 then combatText.showHealing(entities.heroId, healing) end

    local taken = bending.getTarget()
    effects.playOn(entities.heroId, isWorn and PICKED_UP_EFFECT or HEALING_EFFECT)
    if taken and taken.kind == entities.PLANT then effects.play(PETALS_EFFECT, taken.x, taken.y, taken.z) end
    sounds.play("picked")
end)

events.listen(events.ENTITY_ADDED, function(id)
    local entity = entities.all[id]
    local isItem, isPlant = entity.kind == entities.DROP, entity.kind == entities.PLANT
    if not isItem and not isPlant then return end
    local position = { x = entity.x, y = entity.y, z = entity.z, isPlant = isPlant }
    itemPositions[id] = position
    if isItem and items.isAvailable(entity) then position.glitter = effects.play(GLITTER_EFFECT, entity.x, entity.y, entity.z) end
end)

-- Shows the effects of an item on other players who bend down to it when it is removed.
events.listen(events.ENTITY_REMOVED, function(id)
    local item = itemPositions[id]
    if not item then return end
    itemPositions[id] = nil
    if item.glitter then wrapper.RemoveEffectToScene(item.glitter) end
    for _, entity in pairs(entities.all) do
        local isBending = entity.kind == entities.PLAYER and entity.state == entities.GATHERING
        if isBending and entities.getDistance(entity, item) < TAKING_DISTANCE then
            effects.playOn(entity.id, item.isPlant and HEALING_EFFECT or PICKED_UP_EFFECT)
            if item.isPlant then effects.play(PETALS_EFFECT, item.x, item.y, item.z) end
        end
    end
end)

events.listen(events.SCENE_CHANGE, function() itemPositions = {} end)

-- Turns other players to the item for which they bend down, because the server doesn't send their direction.
data.listen(data.ENTITY, function(record)
    local player = record.state == entities.GATHERING and entities.all[record.id]
    if not player or player.kind ~= entities.PLAYER then return end
    local nearest, minDistance = nil, TAKING_DISTANCE
    for _, item in pairs(itemPositions) do
        local distance = entities.getDistance(player, item)
        if distance < minDistance then nearest, minDistance = item, distance end
    end
    local isGradual = true
    if nearest then wrapper.FaceToPoint(player.id, nearest.x, player.y, nearest.z, isGradual, bending.TURN_SPEED) end
end)

return items
