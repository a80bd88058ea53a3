-- A windling has stolen what was to be the hero's: it flies away to the thief, who bears its sign from then on, and arrows before
-- the hero's feet lead there, by the way that he can walk. It flies back to him when the thief is struck down, by him or a friend.
-- Who has robbed a friend bears such a sign, too, with that one's name.
local arrows = require("play.arrows")
local entities = require("entities")
local caption = require("caption")
local design = require("design")
local events = require("events")
local hint = require("hint")
local messages = require("messages")
local routines = require("routines")
local server = require("server")
local sounds = require("sounds")
local tables = require("tables")
local target = require("play.target")
local texts = require("texts")
local items = require("play.items")

local wrapper = Kestrun.KxLuaWrapper
-- The way of what flies to somebody.
local WAY = "[[11, true], [3, 10, 0, 0.8, 0]]"
-- Places come in hundredths.
local ONE = 100
-- The sign hangs above the name: a tile, and on it the picture of what was stolen, in units of the design.
local PICTURES, STRETCHED, TILE, SIZE, ABOVE = 1, 1, 40, 30, 32
-- The name of whom it belongs to stands over that.
local LETTERS, NEXT, BLUE = 13, 3, Engine.Color(0.76, 0.89, 1, 1)
-- Metres from which he needs no arrows, unless the thief is up the cliff.
local NEAR = 9
-- Seconds for which it is news that somebody has caught a thief.
local NEWS = 600

-- What thieves have, by their ids: its "picture", the "signs" above the thief, and the "owner", if that isn't the hero.
local stolen = {}
local isLeading = false
-- When a thief was caught last, and by whom, unless that was the hero.
local caught, catcher = -NEWS, nil

local thieves = {}

function thieves.haveHeroItems()
    for _, had in pairs(stolen) do
        if not had.owner then return true end
    end
    return false
end

-- By the hero himself.
function thieves.hasHeroCaughtOne() return Engine.Time.RealNow < caught + NEWS and not catcher end

-- The friend's name; nil for nobody.
function thieves.getCatcher() return Engine.Time.RealNow < caught + NEWS and catcher or nil end

-- Odo has spoken of it, or of something greater.
function thieves.forgetNews() caught = -NEWS end

local function fly(told)
    local place = Engine.Vector3(told.pos.x / ONE, told.pos.y / ONE, told.pos.z / ONE)
    wrapper.CreateLootEntity(tables.row("goods_type", told.itemId).lootId, place, WAY, place, told.eid, told.itemId, 1)
end

local function nameOf(told) return texts.called(tables.row("goods_type", told.itemId).name) end

local function draw(thief, sheet, name, size)
    local sign, scale = wrapper.CreateEntityHudMesh("mark", thief.id, PICTURES, Engine.TextAlign.LowerCenter), design.getWorldScale()
    local picture = Kestrun.KxLuaHelper.LoadSubResource(sheet, name, Engine.Sprite)
    wrapper.SetHudMeshPixelOffset(sign, 0, (ABOVE + (TILE - size) / 2) * scale)
    wrapper.AddSpriteMeshSprite(sign, picture, STRETCHED, size * scale, size * scale, 0, 0, 1)
    return sign
end

local function write(thief, owner)
    local sign = caption.create("mark", thief.id)
    caption.setText(sign, texts.robbed:format(owner), BLUE, LETTERS, ABOVE + TILE + NEXT)
    return sign
end

local function hang(thief)
    local had = stolen[thief.id]
    had.signs = { draw(thief, "UI/Skin/skin.png", "slot", TILE), draw(thief, "UI/Skin/icons.png", had.picture, SIZE) }
    if had.owner then had.signs[3] = write(thief, had.owner) end
    thief.crowned = ABOVE + TILE
end

local function takeDown(id)
    for _, sign in ipairs(stolen[id] and stolen[id].signs or {}) do wrapper.DestroyHudMesh(sign) end
    if entities.all[id] then entities.all[id].crowned = nil end
end

-- Among the messages, what the player reads about one of them.
local function subject(id) return "thief " .. id end

local function forget(id)
    takeDown(id)
    stolen[id] = nil
    messages.remove(subject(id))
end

local function nearest(own)
    local found
    for id, had in pairs(stolen) do
        local thief = not had.owner and entities.all[id]
        if thief and (not found or entities.getDistance(own, thief) < entities.getDistance(own, found)) then found = thief end
    end
    return found
end

local function lead()
    if isLeading then return end
    isLeading = true
    arrows.showPath(thieves.haveHeroItems, function(own)
        local thief = nearest(own)
        target.keep(thief)
        return thief and (entities.getDistance(own, thief) > NEAR or not target.canReach(thief)) and thief
    end)
    isLeading = false
end

server.listen("Stolen", function(told)
    -- Otherwise that was before he went elsewhere.
    local isNew = told.pos ~= nil
    if isNew then
        fly(told)
        hint.showImportant(texts.stolen:format(nameOf(told)))
    end
    forget(told.eid)
    stolen[told.eid] = { picture = items.getIcon(told.itemId) }
    local thief = entities.all[told.eid]
    if thief then
        if isNew then target.suggest(thief) end
        hang(thief)
    end
    routines.start(lead)
end)

server.listen("WonBack", function(told)
    -- A friend has had a part in it: he has struck it down, or owns what it had.
    local friend, isOwn = (told.friend or "") ~= "" and texts.short(told.friend) or nil, told.eid == entities.heroId
    caught, catcher = Engine.Time.RealNow, isOwn and friend or nil
    fly(told)
    forget(told.thief)
    sounds.play("confirm")
    local form = not friend and texts.wonBack or isOwn and texts.wonBackBy or texts.wonBackFor
    hint.showImportant(form:format(nameOf(told), friend))
end)

server.listen("Robbed", function(told)
    forget(told.eid)
    if told.itemId == 0 then return end
    local name = texts.short(told.name)
    stolen[told.eid] = { picture = items.getIcon(told.itemId), owner = name }
    if entities.all[told.eid] then hang(entities.all[told.eid]) end
    messages.add(messages.getIcon(stolen[told.eid].picture) .. " " .. texts.robs:format(name), nil, subject(told.eid))
end)

-- Whoever is far away isn't there for a while, and nor are his signs.
events.listen(events.ENTITY_REMOVED, function(id)
    if stolen[id] then stolen[id].signs = nil end
end)
events.listen(events.ENTITY_ADDED, function(id)
    if stolen[id] then hang(entities.all[id]) end
end)
events.listen(events.RESIZED, function()
    for id in pairs(stolen) do
        if entities.all[id] then
            takeDown(id)
            hang(entities.all[id])
        end
    end
end)
events.listen(events.SCENE_CHANGE, function()
    for id in pairs(stolen) do messages.remove(subject(id)) end
    stolen = {}
end)
-- Another one may play now.
events.listen(events.ROLE_WINDOW, thieves.forgetNews)

return thieves
