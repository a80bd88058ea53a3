-- Shows that the player's hero is defeated: the world becomes grey, and after some time the hero can get up at the shrine of the place.
-- Until then it walks as a shade. A text explains that, and tells if a friend is near enough to help.
local entities = require("entities")
local helping = require("play.helping")
local keys = require("keys")
local place = require("place")
local screenEffect = require("screenEffect")
local server = require("server")
local tables = require("tables")
local texts = require("texts")

-- Seconds in which the colours disappear, and in which they come back.
local FADE_TIME = 0.8
-- Seconds until the hero can get up.
local WAIT_TIME = tables.parameter("shrineWait")
-- Further presses within this many seconds after a request to get up are ignored, although the hero may be alive by then.
local REPEAT_TIME = 1
-- In design units: the height of the part with one line of text, and how much another line adds.
local HEIGHT, LINE_HEIGHT = 126, 26

local defeat = {}
defeat.__index = defeat

-- Creates the display in a window with the part "defeat".
function defeat.new(window)
    local self = setmetatable({ window = window, greyness = 0, requestTime = -REPEAT_TIME }, defeat)
    window:onClick("defeat/getUp", function() self:getUp() end)
    return self
end

function defeat:hasJustRequested() return Engine.Time.RealNow - self.requestTime < REPEAT_TIME end

function defeat:canGetUp() return Engine.Time.RealNow - self.startTime > WAIT_TIME end

function defeat:getUp()
    if self:hasJustRequested() then return end
    self.requestTime = Engine.Time.RealNow
    server.request("getUp")
end

-- Handles the key to get up. Returns whether it was pressed for that, so that it does nothing else.
function defeat:handleKeys()
    if not Engine.Input.GetKeyDown(Engine.Key.E) then return false end
    if self.isDefeated and self:canGetUp() then self:getUp() end
    return self:hasJustRequested()
end

-- Updates the explanation, if something has changed.
function defeat:explain(isShade)
    local isFriendNear = helping.isHelperNear()
    if isFriendNear == self.isFriendNear and isShade == self.isShade then return end
    self.isFriendNear, self.isShade = isFriendNear, isShade

    local lines = {}
    if isFriendNear then table.insert(lines, texts.friendNear) end
    if isShade then table.insert(lines, texts.shadeHint) end
    self.window:setText("defeat/shade", table.concat(lines, "\n"))

    -- There always is room for the line about shades. So the button to get up only moves down if there is one about friends.
    local part = self.window:getPart("defeat")
    part.SizeDelta = Engine.Vector2(part.SizeDelta.X, isFriendNear and HEIGHT + LINE_HEIGHT or HEIGHT)
end

-- Called in each frame.
function defeat:step()
    local hero = entities.getHero()
    local isDefeated = hero ~= nil and entities.isDefeated(hero)
    if isDefeated ~= self.isDefeated then
        self.isDefeated, self.startTime = isDefeated, Engine.Time.RealNow
        self.window:setVisible("defeat", isDefeated)
        self.window:setText("defeat/getUp/label", texts.getUpAt[place.id] or texts.getUp)
        self.window:setVisible("defeat/getUp/key", not keys.isTouchOnly)
    end
    if isDefeated then
        self:explain(hero.isSoul == 1)
        self.window:setVisible("defeat/getUp", self:canGetUp())
    end
    self:updateGreyness(isDefeated and 1 or 0)
end

-- Changes the greyness of the world gradually to a value from 0 to 1.
function defeat:updateGreyness(target)
    -- If another effect has replaced the grey, it must be set again.
    if self.greyness == target and (target == 0 or screenEffect.isGrey()) then return end
    local step = Engine.Time.RealDelta / FADE_TIME
    if target > self.greyness then
        self.greyness = math.min(target, self.greyness + step)
    else
        self.greyness = math.max(target, self.greyness - step)
    end
    screenEffect.setGrey(self.greyness)
end

return defeat
