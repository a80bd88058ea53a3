-- What lies and grows can be taken: the hero bends down for it at once, and the server says when he has it. What he can
-- wear he puts on, all else refreshes him.
local bending = require("play.bending")
local beings = require("beings")
local clicks = require("clicks")
local curtain = require("curtain")
local data = require("data")
local effects = require("effects")
local events = require("events")
local gear = require("gear")
local hint = require("hint")
local looks = require("looks")
local messages = require("messages")
local numbers = require("play.numbers")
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

local things = {}
-- Where they lie and grow, by id.
local places = {}

-- The small picture of a row of "goods_type".
function things.picture(item) return PICTURES[tables.row("goods_type", item).modelId] end

-- The row of "goods_type" that one has of it.
local function itemOf(being) return being.kind == beings.PLANT and tables.row("plant", being.row).crop or being.row end

-- What grows, and what nobody wears, heals. Who isn't hurt leaves it for later.
function things.isNeedless(being)
    local own = beings.hero()
    local heals = being.kind == beings.PLANT or being.kind == beings.DROP and not tables.row("magical_list", being.row)
    return heals and (own.hp or own.hpMax) >= own.hpMax
end

-- Says why.
function things.leave(being) messages.add(texts.fresh:format(messages.picture(things.picture(itemOf(being))), being.name)) end

function things.take(being)
    if things.isNeedless(being) then things.leave(being) else bending.to(being, "take") end
end

-- What lies where a click went that is heard from a place on the ground, the hero's own before that of others; nil for nothing.
function things.at(x, y, z)
    local found
    for _, being in pairs(beings.all) do
        if being.kind == beings.DROP and clicks.met(x, y, z, being.x, being.y + HIGH, being.z, WIDE) then
            if things.isFree(being) then return being end
            found = being
        end
    end
    return found
end

-- Not what belongs to somebody else.
function things.isFree(being) return (being.owner or 0) == 0 or being.owner == beings.heroId end

-- He comes from where it lay.
local function tellOfLate(item)
    routines.start(function()
        curtain.wait()
        hint.tell(texts.brought:format(texts.called(tables.row("goods_type", item).name), gear.describe(item)))
        sounds.play("picked")
    end)
end

server.listen("Got", function(got)
    if got.isLate then return tellOfLate(got.itemId) end
    local row, isWorn = tables.row("goods_type", got.itemId), looks.fits(got.itemId)
    local life = not isWorn and place.isOurs() and recovery.refresh(REFRESHES) or got.life or 0
    -- It may have been won back for somebody of another calling.
    local isStrange = not isWorn and tables.row("magical_list", got.itemId) ~= nil
    local text = isStrange and texts.strange or life > 0 and texts.healed or texts.needless
    if isWorn then
        hint.tell(texts.putOn:format(texts.called(row.name), gear.describe(got.itemId)))
    else
        messages.add(text:format(messages.picture(things.picture(got.itemId)), texts.called(row.name), life))
    end
    if life > 0 then numbers.heal(beings.heroId, life) end
    local taken = bending.whom()
    wrapper.AddEffectToEntity(beings.heroId, isWorn and PICKED or REFRESHED, ORIGIN)
    if taken and taken.kind == beings.PLANT then effects.play(PETALS, taken.x, taken.y, taken.z) end
    sounds.play("picked")
end)

-- When somebody else takes something, one sees that too.
events.listen(events.BEING_CAME, function(id)
    local thing = beings.all[id]
    if thing.kind == beings.DROP or thing.kind == beings.PLANT then
        places[id] = { x = thing.x, y = thing.y, z = thing.z, isPlant = thing.kind == beings.PLANT }
    end
    if thing.kind == beings.DROP and things.isFree(thing) then
        places[id].glints = effects.play(GLINTS, thing.x, thing.y, thing.z)
    end
end)
events.listen(events.BEING_WENT, function(id)
    local thing = places[id]
    places[id] = nil
    if thing and thing.glints then wrapper.RemoveEffectToScene(thing.glints) end
    for _, being in pairs(thing and beings.all or {}) do
        if being.kind == beings.PLAYER and being.state == beings.BENDS and beings.distance(being, thing) < WITHIN then
            wrapper.AddEffectToEntity(being.id, thing.isPlant and REFRESHED or PICKED, ORIGIN)
            if thing.isPlant then effects.play(PETALS, thing.x, thing.y, thing.z) end
        end
    end
end)
events.listen(events.SCENE_CHANGE, function() places = {} end)

-- Others turn to what they bend down for; the server doesn't say where they look.
data.listen(data.ENTITY, function(record)
    local being = record.state == beings.BENDS and beings.all[record.id]
    if not being or being.kind ~= beings.PLAYER then return end
    local nearest, near = nil, WITHIN
    for _, thing in pairs(places) do
        local distance = beings.distance(being, thing)
        if distance < near then nearest, near = thing, distance end
    end
    if nearest then wrapper.FaceToPoint(being.id, nearest.x, being.y, nearest.z, true, bending.TURN) end
end)

return things
