-- What lies and grows can be taken: the hero bends down for it at once, and the server says when he has it. What he can
-- wear he puts on, all else refreshes him.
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
local REFRESHES = tables.parameter("goodsRefresh")
-- Of what lies on the ground: metres to its middle, and how far from there one may click.
local HIGH, WIDE = 0.2, 0.5
-- Effects: something picked up, healing, a flower picked, something that lies there.
local PICKED, REFRESHED, PETALS, GLINTS, ORIGIN = 43, 42, 44, 50, 0
-- Small pictures, by the models of what lies there.
local PICTURES = { [71] = "spear", [72] = "hat", [73] = "feather", [74] = "horn", [75] = "bow", [76] = "kite", [81] = "skybell" }

-- Who bends down does so for what lies within so many metres.
local WITHIN = 3

local items = {}
-- Where they lie and grow, by id.
local places = {}

-- The small picture of a row of "goods_type".
function items.getIcon(item) return PICTURES[tables.row("goods_type", item).modelId] end

-- The row of "goods_type" that one has of it.
local function itemOf(entity) return entity.kind == entities.PLANT and tables.row("plant", entity.row).crop or entity.row end

-- What grows, and what nobody wears, heals. Who isn't hurt leaves it for later.
function items.isUseless(entity)
    local own = entities.getHero()
    local heals = entity.kind == entities.PLANT or entity.kind == entities.DROP and not tables.row("magical_list", entity.row)
    return heals and (own.hp or own.hpMax) >= own.hpMax
end

-- Says why.
function items.explainUseless(entity) messages.add(texts.fresh:format(messages.getIcon(items.getIcon(itemOf(entity))), entity.name)) end

function items.take(entity)
    if items.isUseless(entity) then items.explainUseless(entity) else bending.start(entity, "take") end
end

-- What lies where a click went that is heard from a place on the ground, the hero's own before that of others; nil for nothing.
function items.findClicked(x, y, z)
    local found
    for _, entity in pairs(entities.all) do
        if entity.kind == entities.DROP and clicks.passesNear(x, y, z, entity.x, entity.y + HIGH, entity.z, WIDE) then
            if items.isAvailable(entity) then return entity end
            found = entity
        end
    end
    return found
end

-- Not what belongs to somebody else.
function items.isAvailable(entity) return (entity.owner or 0) == 0 or entity.owner == entities.heroId end

-- He comes from where it lay.
local function tellOfLate(item)
    routines.start(function()
        loadingScreen.waitForScene()
        hint.showImportant(texts.brought:format(texts.called(tables.row("goods_type", item).name), gear.describeItem(item)))
        sounds.play("picked")
    end)
end

server.listen("Got", function(got)
    if got.isLate then return tellOfLate(got.itemId) end
    local row, isWorn = tables.row("goods_type", got.itemId), outfits.canWear(got.itemId)
    local life = not isWorn and place.isClientControlled() and recovery.heal(REFRESHES) or got.life or 0
    -- It may have been won back for somebody of another calling.
    local isStrange = not isWorn and tables.row("magical_list", got.itemId) ~= nil
    local text = isStrange and texts.strange or life > 0 and texts.healed or texts.needless
    if isWorn then
        hint.showImportant(texts.putOn:format(texts.called(row.name), gear.describeItem(got.itemId)))
    else
        messages.add(text:format(messages.getIcon(items.getIcon(got.itemId)), texts.called(row.name), life))
    end
    if life > 0 then combatText.showHealing(entities.heroId, life) end
    local taken = bending.getTarget()
    wrapper.AddEffectToEntity(entities.heroId, isWorn and PICKED or REFRESHED, ORIGIN)
    if taken and taken.kind == entities.PLANT then effects.play(PETALS, taken.x, taken.y, taken.z) end
    sounds.play("picked")
end)

-- When somebody else takes something, one sees that too.
events.listen(events.ENTITY_ADDED, function(id)
    local thing = entities.all[id]
    if thing.kind == entities.DROP or thing.kind == entities.PLANT then
        places[id] = { x = thing.x, y = thing.y, z = thing.z, isPlant = thing.kind == entities.PLANT }
    end
    if thing.kind == entities.DROP and items.isAvailable(thing) then
        places[id].glints = effects.play(GLINTS, thing.x, thing.y, thing.z)
    end
end)
events.listen(events.ENTITY_REMOVED, function(id)
    local thing = places[id]
    places[id] = nil
    if thing and thing.glints then wrapper.RemoveEffectToScene(thing.glints) end
    for _, entity in pairs(thing and entities.all or {}) do
        if entity.kind == entities.PLAYER and entity.state == entities.GATHERING and entities.getDistance(entity, thing) < WITHIN then
            wrapper.AddEffectToEntity(entity.id, thing.isPlant and REFRESHED or PICKED, ORIGIN)
            if thing.isPlant then effects.play(PETALS, thing.x, thing.y, thing.z) end
        end
    end
end)
events.listen(events.SCENE_CHANGE, function() places = {} end)

-- Others turn to what they bend down for; the server doesn't say where they look.
data.listen(data.ENTITY, function(record)
    local entity = record.state == entities.GATHERING and entities.all[record.id]
    if not entity or entity.kind ~= entities.PLAYER then return end
    local nearest, near = nil, WITHIN
    for _, thing in pairs(places) do
        local distance = entities.getDistance(entity, thing)
        if distance < near then nearest, near = thing, distance end
    end
    if nearest then wrapper.FaceToPoint(entity.id, nearest.x, entity.y, nearest.z, true, bending.TURN_SPEED) end
end)

return items
