-- What a fallen hero sees: the colour leaves the picture, and after a while he can get up at the shrine. Until then he walks as
-- a shade, and reads what that means, and that a friend who is near can help.
local entities = require("entities")
local helping = require("play.helping")
local keys = require("keys")
local screenEffect = require("screenEffect")
local place = require("place")
local server = require("server")
local tables = require("tables")
local texts = require("texts")

-- Seconds in which the colour goes, and comes back.
local FADING = 0.8
-- Seconds until he can get up.
local WAIT = tables.parameter("shrineWait")
-- Seconds in which another press still means the first, though he may be up by then.
local AGAIN = 1
-- How high the part is, and by how much more for the line about friends.
local HIGH, LINE = 126, 26

local defeat = {}
defeat.__index = defeat

-- For a window with the part "defeat".
function defeat.at(window)
    local made = setmetatable({ window = window, grey = 0, asked = -AGAIN }, defeat)
    window:click("defeat/getUp", function() made:getUp() end)
    return made
end

function defeat:isAsking() return Engine.Time.RealNow - self.asked < AGAIN end

function defeat:getUp()
    if self:isAsking() then return end
    self.asked = Engine.Time.RealNow
    server.request("getUp")
end

-- By key; false while he can't.
function defeat:hearKeys()
    if not Engine.Input.GetKeyDown(Engine.Key.E) then return false end
    if self.isFallen and Engine.Time.RealNow - self.since > WAIT then self:getUp() end
    return self:isAsking()
end

function defeat:explain(isShade)
    local lines = {}
    if helping.isHelperNear() then lines[1] = texts.friendNear end
    local part = self.window:part("defeat")
    part.SizeDelta = Engine.Vector2(part.SizeDelta.X, HIGH + #lines * LINE)
    if isShade then table.insert(lines, texts.shade) end
    self.window:write("defeat/shade", table.concat(lines, "\n"))
end

-- Each frame.
function defeat:step()
    local now, own = Engine.Time.RealNow, entities.getHero()
    local isFallen, isShade = own ~= nil and entities.isDefeated(own), own ~= nil and own.isSoul == 1
    if isFallen ~= self.isFallen then
        self.isFallen, self.since = isFallen, now
        self.window:show("defeat", isFallen)
        self.window:write("defeat/getUp/label", texts.getUpAt[place.id] or texts.getUp)
        self.window:show("defeat/getUp/key", not keys.isTouchOnly)
    end
    if isFallen then
        self:explain(isShade)
        self.window:show("defeat/getUp", now - self.since > WAIT)
    end
    self:fade(isFallen and 1 or 0)
end

function defeat:fade(wanted)
    if self.grey == wanted and (wanted == 0 or screenEffect.isGrey()) then return end
    local way = Engine.Time.RealDelta / FADING
    self.grey = wanted > self.grey and math.min(wanted, self.grey + way) or math.max(wanted, self.grey - way)
    screenEffect.setGrey(self.grey)
end

return defeat
