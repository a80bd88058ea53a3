-- Shows signs for friends whose names can't be read in the world. A friend outside the screen gets a sign at its edge. If a friend is
-- hidden by something or far away, the sign is above its position. It shows the friend's name and distance, or the place where the friend
-- is. Below that, a bar shows the health of friends that aren't well. If the player clicks a sign, the hero goes there.
local prompt = require("play.prompt")
local design = require("design")
local edgeSigns = require("ui.edgeSigns")
local entities = require("entities")
local events = require("events")
local friends = require("play.friends")
local keys = require("keys")
local settings = require("settings")
local texts = require("texts")
local view = require("view")
local visibility = require("visibility")

local wrapper = Kestrun.KxLuaWrapper
-- Without names, players recognise friends only up to this distance in metres.
local MAX_RECOGNITION_DISTANCE = 35
-- Metres from a friend's feet to its head, and to the tip of the sign's arrow.
local HEAD_HEIGHT, SIGN_HEIGHT = 1.3, 2.2
-- Seconds between two checks which friends are visible.
local CHECK_INTERVAL = 0.2
-- A sign appears when the friend has been invisible for this many seconds.
local DELAY = 0.8
-- Distances are rounded to this many metres.
local DISTANCE_STEP = 10
-- In design units: the size of the letters, half the height of their background, the background's margin beside the text, the radius of the
-- arrow, and the gap between both.
local FONT_SIZE, HALF_HEIGHT, MARGIN, ARROW_RADIUS, GAP = 14, 11, 7, 10, 1
local DOWNWARDS = -math.pi / 2
-- The parts of a sign that move around its arrow.
local TEXT_PARTS = { "ground", "name" }

-- A friend with less health than this fraction is in danger. The sign has other colours then.
local LOW_HEALTH = 0.4
local DANGER_COLORS = {
    arrow = Engine.Color(1, 0.42, 0.36, 1), name = Engine.Color(1, 0.72, 0.66, 1), health = Engine.Color(1, 0.42, 0.36, 1),
}
local NORMAL_COLORS = {
    arrow = Engine.Color(0.55, 0.78, 1, 1), name = Engine.Color(0.76, 0.89, 1, 1), health = Engine.Color(0.48, 0.72, 0.36, 1),
}

-- In this module, the "spot" of a friend is what friends.findMeetingPoint returns: the friend's entity, its last position, or the gate to
-- its place.
local friendSigns = {}
friendSigns.__index = friendSigns

-- Creates the signs in a window. The path is that of a part made from "UI/Parts/friend.prefab", which is copied for each friend.
function friendSigns.new(window, path)
    -- Each friend has a row with the time at which it was seen last, and its sign, if there is one.
    local self = setmetatable({ window = window, path = path, rows = {}, nextCheck = 0 }, friendSigns)
    window:onEvent(events.RESIZED, function() self:removeAll() end)
    return self
end

-- Returns whether another friend's sign names this one, too. This is so for a passenger: its spot is the rider.
local function isNamedByRider(id, spot) return spot.id ~= id and friends.all[spot.id] ~= nil end

-- Returns whether the player sees who is at a spot.
local function isRecognised(hero, spot)
    if not entities.all[spot.id] then return false end
    -- The spot is the hero itself if the friend sits behind the hero.
    if spot == hero or wrapper.IsNameReadable(spot.id) then return true end
    if settings.get("showNames") ~= 0 or entities.getDistance(hero, spot) > MAX_RECOGNITION_DISTANCE then return false end
    return wrapper.IsInSight(spot.x, spot.y + HEAD_HEIGHT + entities.getRideHeight(spot), spot.z)
end

function friendSigns:hasSign(id)
    local row = self.rows[id]
    return row ~= nil and row.sign ~= nil
end

function friendSigns:remove(id)
    local sign = self.rows[id].sign
    if sign then Engine.EngineObject.Destroy(sign.root.SceneObject) end
    self.rows[id] = nil
end

function friendSigns:removeAll()
    for id in pairs(self.rows) do self:remove(id) end
end

-- Updates when each friend was seen last. Friends with a sign are checked in each frame, so that the sign disappears before it covers the
-- name above the friend.
function friendSigns:checkVisibility(hero)
    local now = Engine.Time.RealNow
    local isDue = now >= self.nextCheck
    if isDue then self.nextCheck = now + CHECK_INTERVAL end
    for id, friend in pairs(friends.all) do
        self.rows[id] = self.rows[id] or { lastSeen = now }
        local row = self.rows[id]
        if isDue or row.sign then
            local spot = friends.findMeetingPoint(friend)
            local needsNoSign = not spot or isNamedByRider(id, spot) or isRecognised(hero, spot)
            if needsNoSign then row.lastSeen = now end
        end
    end
end

-- Called in each frame.
function friendSigns:step(isEnabled)
    friends.step()
    local hero = isEnabled and entities.getHero()
    if not hero then
        self:removeAll()
        return
    end
    self:checkVisibility(hero)
    for id, row in pairs(self.rows) do
        local friend = friends.all[id]
        local needsSign = friend and Engine.Time.RealNow > row.lastSeen + DELAY
        local spot = needsSign and friends.findMeetingPoint(friend)
        if spot then
            self:update(hero, row, friend, spot)
        elseif not friend or row.sign then
            self:remove(id)
        end
    end
end

-- Returns where a friend is, in words, or nil if it is near.
local function describeSpot(hero, friend, spot)
    local isGate = spot.destination ~= nil
    if isGate then return texts.places[friend.place] end
    local steps = (entities.getDistance(hero, spot) + DISTANCE_STEP / 2) // DISTANCE_STEP
    return steps > 1 and texts.distance:format(steps * DISTANCE_STEP) or nil
end

local function describe(hero, friend, spot)
    -- The player can help this friend up by key, also without seeing it.
    if prompt.isUnmarkedTarget(friend.id) and not keys.isTouchOnly then
        return texts.nameAndPlace:format(friend.name, prompt.getLabel(prompt.getAction()))
    end
    local name = spot.kind and entities.getDisplayName(spot) or friend.name
    local where = describeSpot(hero, friend, spot)
    return where and texts.nameAndPlace:format(name, where) or name
end

local function showHealth(sign, health)
    local colors = health < LOW_HEALTH and DANGER_COLORS or NORMAL_COLORS
    sign:setVisible("ground/life", health < 1)
    sign:getPart("ground/life/left").AnchorMax = Engine.Vector2(health, 1)
    sign:getPart("ground/life/left", Engine.Image).Color = colors.health
    sign:getPart("arrow/inside", Engine.Image).Color = colors.arrow
    sign:getPart("name", Engine.Text).Color = colors.name
end

function friendSigns:createSign(friend)
    local sign = view.new(self.window:addRow(self.path))
    sign:getPart("name", Engine.Text).FontSize = design.getFontSize(FONT_SIZE)
    Kestrun.UIEventTrigger.Get(sign.root.SceneObject).onDown:AddListener(function() friends.goTo(friend) end)
    return sign
end

-- Updates the sign of a friend. Creates it if it doesn't exist yet.
function friendSigns:update(hero, row, friend, spot)
    local isNew = not row.sign
    if isNew then row.sign, row.bounds = self:createSign(friend), {} end
    if friend.life ~= row.health then
        row.health = friend.life
        showHealth(row.sign, row.health)
    end
    local text = describe(hero, friend, spot)
    if text ~= row.text then
        row.text = text
        row.sign:setText("name", text)
        row.halfWidth = row.sign:getPart("name", Engine.Text).PreferredWidth / 2 + MARGIN
        row.sign:getPart("ground").SizeDelta = Engine.Vector2(2 * row.halfWidth, 2 * HALF_HEIGHT)
    end
    self:move(row, spot, isNew)
end

-- Moves a sign so that the tip of its arrow is at the spot. The text is on the opposite side of the arrow.
function friendSigns:move(row, spot, isNew)
    local height = SIGN_HEIGHT + (spot.middleHeight or 0) + entities.getRideHeight(spot)
    local x, y = visibility.getScreenPosition(spot, height)
    local isOnScreen = x ~= nil and x > 0 and x < 1 and y > 0 and y < 1
    local angle = isOnScreen and DOWNWARDS or visibility.getScreenAngle(spot, height)

    -- The text touches the arrow with its nearest edge. So its middle moves along the sides of a rectangle around the arrow: in one of the
    -- two directions, it is always as far away as possible.
    local cos, sin = math.cos(angle), math.sin(angle)
    local longest = math.max(math.abs(cos), math.abs(sin))
    local textX = -cos / longest * (row.halfWidth + ARROW_RADIUS + GAP)
    local textY = -sin / longest * (HALF_HEIGHT + ARROW_RADIUS + GAP)
    for _, part in ipairs(TEXT_PARTS) do row.sign:getPart(part).AnchoredPosition = Engine.Vector2(textX, textY) end
    row.sign:getPart("arrow").LocalEulerAngles = Engine.Vector3(0, 0, math.deg(angle))

    -- How far the arrow and the text together reach from the middle of the arrow to each side.
    local bounds = row.bounds
    bounds.left, bounds.bottom = math.min(-ARROW_RADIUS, textX - row.halfWidth), math.min(-ARROW_RADIUS, textY - HALF_HEIGHT)
    bounds.right, bounds.top = math.max(ARROW_RADIUS, textX + row.halfWidth), math.max(ARROW_RADIUS, textY + HALF_HEIGHT)
    if isOnScreen then
        local area = self.window.root.Rect
        local signX, signY = (x - 0.5) * area.Width, (y - 0.5) * area.Height + ARROW_RADIUS
        edgeSigns.moveTo(self.window, row.sign.root, signX, signY, bounds, isNew)
    else
        edgeSigns.moveToEdge(self.window, row.sign.root, angle, bounds, isNew)
    end
end

return friendSigns
