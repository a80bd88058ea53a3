-- A friend whose name isn't read above him is pointed at: from the picture's edge, or above the place where he is in a crowd, behind
-- something or far away. His name says who it is, and how far he is or where. Nobody's name is read twice. Below it stands what is left
-- of his life while he isn't well. A click leads there.
local entities = require("entities")
local prompt = require("play.prompt")
local design = require("design")
local edge = require("ui.edgeSigns")
local events = require("events")
local friends = require("play.friends")
local keys = require("keys")
local settings = require("settings")
local visibility = require("visibility")
local texts = require("texts")
local view = require("view")

local wrapper = Kestrun.KxLuaWrapper
-- Metres from which one can't tell who somebody is, and above his feet to his head and to where the arrow ends.
local FAR, HEAD, ABOVE = 35, 1.3, 2.2
-- Seconds from one look at whom the player sees to the next, and for which somebody isn't seen before he needs a sign.
local PAUSE, PATIENCE = 0.2, 0.8
-- Metres are told by the ten.
local TEN = 10
-- Units of the design: the letters, half the height of their ground and what it has beside them, half the arrow, and what is free between.
local LETTERS, LINE, MARGIN, ARROW, GAP = 14, 11, 7, 10, 1
local DOWN = -math.pi / 2
local WRITTEN = { "ground", "name" }
-- Part of his life below which a friend is in trouble, and the colours of arrow, name and life: when he is, and otherwise.
local LITTLE = 0.4
local TROUBLE = {
    arrow = Engine.Color(1, 0.42, 0.36, 1), name = Engine.Color(1, 0.72, 0.66, 1), life = Engine.Color(1, 0.42, 0.36, 1),
}
local PEACE = {
    arrow = Engine.Color(0.55, 0.78, 1, 1), name = Engine.Color(0.76, 0.89, 1, 1), life = Engine.Color(0.48, 0.72, 0.36, 1),
}

local signs = {}
signs.__index = signs

-- "path" is that of a part made from "UI/Parts/friend.prefab", of which each friend gets a copy.
function signs.at(window, path)
    local made = setmetatable({ window = window, path = path, rows = {}, due = 0 }, signs)
    window:on(events.RESIZED, function() made:clear() end)
    return made
end

-- Who sits behind a friend stands in that one's sign.
local function isNamed(id, place) return place.id ~= id and friends.all[place.id] ~= nil end

local function isSeen(own, place)
    if not entities.all[place.id] then return false end
    if place == own or wrapper.IsNameRead(place.id) then return true end
    -- Who wants no names knows his friends when he sees them.
    if settings.get("showNames") ~= 0 or entities.getDistance(own, place) > FAR then return false end
    return wrapper.IsInSight(place.x, place.y + HEAD + entities.getRideHeight(place), place.z)
end

function signs:remove(id)
    if self.rows[id].sign then Engine.EngineObject.Destroy(self.rows[id].sign.root.SceneObject) end
    self.rows[id] = nil
end

function signs:clear()
    for id in pairs(self.rows) do self:remove(id) end
end

-- Notes who is seen.
function signs:look(own)
    local now = Engine.Time.RealNow
    if now < self.due then return end
    self.due = now + PAUSE
    for id, friend in pairs(friends.all) do
        local row, place = self.rows[id] or { seen = now }, friends.findMeetingPoint(friend)
        self.rows[id] = row
        if not place or isNamed(id, place) or isSeen(own, place) then row.seen = now end
    end
end

-- Each frame.
function signs:step(isShown)
    friends.step()
    local own = isShown and entities.getHero()
    if not own then return self:clear() end
    self:look(own)
    for id, row in pairs(self.rows) do
        local friend = friends.all[id]
        local place = friend and Engine.Time.RealNow > row.seen + PATIENCE and friends.findMeetingPoint(friend)
        if place then
            self:point(own, row, friend, place)
        elseif not friend or row.sign then
            self:remove(id)
        end
    end
end

-- Of who is near enough his name says it all.
local function describe(own, friend, place)
    local tens = (entities.getDistance(own, place) + TEN / 2) // TEN
    -- Who lies behind the player can be helped up without a look round.
    if prompt.isFor(friend.id) and not keys.isTouchOnly then
        return texts.from:format(friend.name, prompt.getLabel(prompt.getAction()))
    end
    local where = place.destination and texts.places[friend.place] or not place.destination and tens > 1 and texts.metres:format(tens * TEN)
    local name = place.kind and entities.getDisplayName(place) or friend.name
    return where and texts.from:format(name, where) or name
end

local function showLife(sign, life)
    local colours = life < LITTLE and TROUBLE or PEACE
    sign:show("ground/life", life < 1)
    sign:part("ground/life/left").AnchorMax = Engine.Vector2(life, 1)
    sign:part("ground/life/left", Engine.Image).Color = colours.life
    sign:part("arrow/inside", Engine.Image).Color, sign:part("name", Engine.Text).Color = colours.arrow, colours.name
end

function signs:point(own, row, friend, place)
    local isNew = not row.sign
    if isNew then
        row.sign = view.at(self.window:row(self.path))
        row.sign:part("name", Engine.Text).FontSize = design.getFontSize(LETTERS)
        Kestrun.UIEventTrigger.Get(row.sign.root.SceneObject).onDown:AddListener(function() friends.goTo(friend) end)
    end
    if friend.life ~= row.life then
        row.life = friend.life
        showLife(row.sign, row.life)
    end
    local text = describe(own, friend, place)
    if text ~= row.text then
        row.text = text
        row.sign:write("name", text)
        row.wide = row.sign:part("name", Engine.Text).PreferredWidth / 2 + MARGIN
        row.sign:part("ground").SizeDelta = Engine.Vector2(2 * row.wide, 2 * LINE)
    end
    -- Who is in the picture has it above him.
    local above = ABOVE + (place.middleHeight or 0) + entities.getRideHeight(place)
    local x, y = visibility.getScreenPosition(place, above)
    local isAhead = x ~= nil and x > 0 and x < 1 and y > 0 and y < 1
    local turn = isAhead and DOWN or visibility.getScreenAngle(place, above)
    local east, north = math.cos(turn), math.sin(turn)
    -- The arrow's tip stands at the place, and the name on its other side, beside the arrow or at its corner.
    local most = math.max(math.abs(east), math.abs(north))
    local nameX, nameY = -east / most * (row.wide + ARROW + GAP), -north / most * (LINE + ARROW + GAP)
    local reach = {
        math.min(-ARROW, nameX - row.wide), math.min(-ARROW, nameY - LINE),
        math.max(ARROW, nameX + row.wide), math.max(ARROW, nameY + LINE),
    }
    for _, part in ipairs(WRITTEN) do row.sign:part(part).AnchoredPosition = Engine.Vector2(nameX, nameY) end
    row.sign:part("arrow").LocalEulerAngles = Engine.Vector3(0, 0, math.deg(turn))
    if isAhead then
        local room = self.window.root.Rect
        edge.put(self.window, row.sign.root, (x - 0.5) * room.Width, (y - 0.5) * room.Height + ARROW, reach, isNew)
    else
        edge.putAt(self.window, row.sign.root, turn, reach, isNew)
    end
end

return signs
