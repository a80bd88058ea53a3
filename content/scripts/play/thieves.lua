-- A windling has stolen what was to be the hero's: it flies away to the thief, who bears its sign from then on, and arrows before
-- the hero's feet lead there, by the way that he can walk. It flies back to him when the thief is struck down, by him or a friend.
-- Who has robbed a friend bears such a sign, too, with that one's name.
local beings = require("beings")
local camera = require("play.camera")
local design = require("design")
local events = require("events")
local ground = require("ground")
local hint = require("ui.hint")
local messages = require("messages")
local routines = require("routines")
local server = require("server")
local sounds = require("sounds")
local tables = require("tables")
local target = require("play.target")
local texts = require("texts")
local things = require("play.things")
local ways = require("ways")

local wrapper = Kestrun.KxLuaWrapper
-- Rows of "loot_type" for those of "goods_type", and the way of what flies to somebody.
local FIRST = 100
local WAY = "[[11, true], [3, 10, 0, 0.8, 0]]"
-- Places come in hundredths.
local ONE = 100
-- The sign hangs above the name: a tile, and on it the picture of what was stolen, in units of the design.
local TEXT, PICTURES, STRETCHED, TILE, SIZE, ABOVE = 0, 1, 1, 40, 30, 32
-- The name of whom it belongs to stands over that.
local FACE, LETTERS, OUTLINED, LINE, NEXT = "Fonts/WRYH.ttf", 13, 1, 1.5, 3
local INK, BLUE = Engine.Color(0.08, 0.1, 0.17, 1), Engine.Color(0.76, 0.89, 1, 1)
-- The effects of the arrows: before his feet, and beside them at his left and right, where he would hide them from the player.
local ARROWS, LEFT, RIGHT, AT_FEET = 49, 53, 54, 0
-- He does so within this cosine of the way that the player looks.
local HIDDEN = 0.6
-- Seconds from one to the next, and metres from which he needs none, unless the thief is up the cliff.
local PAUSE, NEAR = 1.5, 9
-- Seconds for which he can read again what he looks for, and for which it is news that he has won it back.
local SEARCHING, NEWS = 30, 600
-- Metres to their middle, where they lie on the ground.
local AHEAD = 1.7

-- What thieves have, by their ids: its "picture", the "signs" above the thief, and the "owner", if that isn't the hero.
local stolen = {}
local isLeading = false
-- When he won something back last.
local won = -NEWS

local thieves = {}

function thieves.haveAny()
    for _, had in pairs(stolen) do
        if not had.owner then return true end
    end
    return false
end

function thieves.areBeaten() return Engine.Time.RealNow < won + NEWS end

local function fly(told)
    local place = Engine.Vector3(told.pos.x / ONE, told.pos.y / ONE, told.pos.z / ONE)
    wrapper.CreateLootEntity(FIRST + told.itemId, place, WAY, place, told.eid, told.itemId, 1)
end

local function nameOf(told) return texts.called(tables.row("goods_type", told.itemId).name) end

local function draw(thief, sheet, name, size)
    local sign, scale = wrapper.CreateEntityHudMesh("mark", thief.id, PICTURES, Engine.TextAlign.LowerCenter), design.scale()
    local picture = Kestrun.KxLuaHelper.LoadSubResource(sheet, name, Engine.Sprite)
    wrapper.SetHudMeshPixelOffset(sign, 0, (ABOVE + (TILE - size) / 2) * scale)
    wrapper.AddSpriteMeshSprite(sign, picture, STRETCHED, size * scale, size * scale, 0, 0, 1)
    return sign
end

local function write(thief, owner)
    local sign, scale = wrapper.CreateEntityHudMesh("mark", thief.id, TEXT, Engine.TextAlign.LowerCenter), design.scale()
    wrapper.SetTextMeshProperties(sign, texts.robbed:format(owner), BLUE, Kestrun.KxLuaHelper.LoadResource(FACE, Engine.Font),
        math.floor(design.letters(LETTERS) * scale + 0.5), Engine.FontStyle.Bold, OUTLINED, INK, LINE * scale)
    wrapper.SetHudMeshPixelOffset(sign, 0, (ABOVE + TILE + NEXT) * scale)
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
    if beings.all[id] then beings.all[id].crowned = nil end
end

-- Among the messages, what the player reads about one of them.
local function subject(id) return "thief " .. id end

local function forget(id)
    takeDown(id)
    stolen[id] = nil
    messages.forget(subject(id))
end

local function nearest(own)
    local found
    for id, had in pairs(stolen) do
        local thief = not had.owner and beings.all[id]
        if thief and (not found or beings.distance(own, thief) < beings.distance(own, found)) then found = thief end
    end
    return found
end

-- Which arrows the player sees that lead from the hero to a place.
local function choose(own, place)
    local east, north = camera.direction(0, 1)
    local x, z = place.x - own.x, place.z - own.z
    local far = math.max(math.sqrt(x ^ 2 + z ^ 2), 0.01)
    if (x * east + z * north) / far < HIDDEN then return ARROWS end
    return x * north - z * east > 0 and RIGHT or LEFT
end

local function lead()
    if isLeading then return end
    isLeading = true
    while thieves.haveAny() do
        local own = beings.hero()
        local thief = own and not beings.isFallen(own) and nearest(own)
        if thief and (beings.distance(own, thief) > NEAR or not target.canMeet(thief)) then
            local place = ways.along(own, thief, AHEAD)
            local height = ground.height(place.x, own.y, place.z) or own.y
            wrapper.AddEffectFacePoint(own.id, choose(own, place), AT_FEET, place.x, height, place.z, true)
        end
        routines.wait(PAUSE)
    end
    isLeading = false
end

-- Who looked at the fight reads it at the edge of the game, once the line above has gone: in one short line, for the arrows may
-- lie beside it.
local function remind(thief)
    local had = stolen[thief]
    repeat routines.wait() until not hint.isShown()
    if stolen[thief] == had then messages.add(messages.picture(had.picture) .. " " .. texts.thief, SEARCHING, subject(thief)) end
end

server.listen("Stolen", function(told)
    -- Otherwise that was before he went elsewhere.
    local isNew = told.pos ~= nil
    if isNew then
        fly(told)
        hint.tell(texts.stolen:format(nameOf(told)))
    end
    forget(told.eid)
    stolen[told.eid] = { picture = things.picture(told.itemId) }
    local thief = beings.all[told.eid]
    if thief then
        if isNew then target.show(thief) end
        hang(thief)
    end
    routines.start(lead)
    routines.start(remind, told.eid)
end)

server.listen("WonBack", function(told)
    won = Engine.Time.RealNow
    fly(told)
    forget(told.thief)
    sounds.play("confirm")
    -- A friend has had a part in it.
    local form = (told.friend or "") == "" and texts.wonBack or told.eid == beings.heroId and texts.wonBackBy or texts.wonBackFor
    hint.tell(form:format(nameOf(told), texts.short(told.friend or "")))
end)

server.listen("Robbed", function(told)
    forget(told.eid)
    if told.itemId == 0 then return end
    local name = texts.short(told.name)
    stolen[told.eid] = { picture = things.picture(told.itemId), owner = name }
    if beings.all[told.eid] then hang(beings.all[told.eid]) end
    messages.add(messages.picture(stolen[told.eid].picture) .. " " .. texts.robs:format(name), nil, subject(told.eid))
end)

-- Whoever is far away isn't there for a while, and nor are his signs.
events.listen(events.BEING_WENT, function(id)
    if stolen[id] then stolen[id].signs = nil end
end)
events.listen(events.BEING_CAME, function(id)
    if stolen[id] then hang(beings.all[id]) end
end)
events.listen(events.RESIZED, function()
    for id in pairs(stolen) do
        if beings.all[id] then
            takeDown(id)
            hang(beings.all[id])
        end
    end
end)
events.listen(events.SCENE_CHANGE, function()
    for id in pairs(stolen) do messages.forget(subject(id)) end
    stolen = {}
end)
-- Another one may play now.
events.listen(events.ROLE_WINDOW, function() won = -NEWS end)

return thieves
