-- A foe whom the hero fights, and who isn't in the picture, is pointed at from its edge.
local beings = require("beings")
local errand = require("play.errand")
local sight = require("sight")
local tables = require("tables")
local target = require("play.target")

-- Units of the design between the sign's middle and the edges: at the sides, and where other things lie above and below.
local BESIDE, ABOVE, BELOW = 64, 130, 94
-- Metres above his feet to the head of who stands, and to the middle of who flies: one of them may be all that is seen of somebody near.
-- And seconds after which he has really left the picture.
local HEAD, PATIENCE = 1.6, 0.3

local astray = {}
astray.__index = astray

-- "path" is that of a part made from "UI/Parts/astray.prefab".
function astray.at(window, path) return setmetatable({ window = window, path = path, seen = 0 }, astray) end

local function isSeen(being) return sight.has(being) or sight.has(being, HEAD) end

-- At whom he strikes, or else the nearest one with whom he has just exchanged blows; nil while he sees them.
local function find(own)
    local found = errand.foe()
    if found then return not isSeen(found) and found or nil end
    for _, being in pairs(beings.all) do
        if target.fights(being) and not isSeen(being) and
            (not found or beings.distance(own, being) < beings.distance(own, found)) then found = being end
    end
    return found
end

-- Each frame.
function astray:step(isShown)
    local own, now = beings.hero(), Engine.Time.RealNow
    local foe = isShown and own and not beings.isFallen(own) and find(own) or nil
    if not foe then self.seen = now end
    if foe and now < self.seen + PATIENCE then foe = nil end
    if foe ~= self.foe then
        self.foe = foe
        self.window:show(self.path, foe ~= nil)
        if foe then self.window:draw(self.path, tables.row("model", foe.model).portrait or "plain", "portraits") end
    end
    if foe then self:point(own, foe) end
end

-- Towards the top whoever is ahead, and towards the foot whoever is behind the player.
function astray:point(own, foe)
    local ahead, room = Engine.Camera.Main.Transform.Forward, self.window.root.Rect
    local turn = math.rad(90 - beings.beside(own, foe, math.deg(math.atan(ahead.X, ahead.Z))))
    local x, y = math.cos(turn), math.sin(turn)
    self.window:part(self.path).AnchoredPosition =
        Engine.Vector2(x * (room.Width / 2 - BESIDE), y * (room.Height / 2 - (y > 0 and ABOVE or BELOW)))
    self.window:part(self.path .. "/hand").LocalEulerAngles = Engine.Vector3(0, 0, math.deg(turn))
end

return astray
