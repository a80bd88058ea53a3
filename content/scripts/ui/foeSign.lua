-- A foe whom the hero fights, and who isn't in the picture, is pointed at from its edge.
local entities = require("entities")
local edge = require("ui.edgeSigns")
local task = require("play.task")
local visibility = require("visibility")
local tables = require("tables")
local target = require("play.target")

-- Units of the design from the sign's middle to the edge of the portrait, and to the arrow's middle and from there to its own edge.
local PORTRAIT, ARROW, TIP = 23, 40, 16
-- Seconds after which a foe has really left the picture.
local PATIENCE = 0.3

local astray = {}
astray.__index = astray

-- "path" is that of a part made from "UI/Parts/astray.prefab".
function astray.at(window, path) return setmetatable({ window = window, path = path, seen = 0 }, astray) end

-- At whom he strikes, or else the nearest one with whom he has just exchanged blows; nil while he sees them.
local function find(own)
    local found = task.getFoe()
    if found then return not visibility.isPartlyOnScreen(found) and found or nil end
    for _, entity in pairs(entities.all) do
        if target.isOpponent(entity) and not visibility.isPartlyOnScreen(entity) and
            (not found or entities.getDistance(own, entity) < entities.getDistance(own, found)) then found = entity end
    end
    return found
end

-- Each frame.
function astray:step(isShown)
    local own, now = entities.getHero(), Engine.Time.RealNow
    local foe = isShown and own and not entities.isDefeated(own) and find(own) or nil
    if not foe then self.seen = now end
    if foe and now < self.seen + PATIENCE then foe = nil end
    local isNew = foe ~= self.foe
    if isNew then
        self.foe = foe
        self.window:show(self.path, foe ~= nil)
        if foe then self.window:draw(self.path, tables.row("model", foe.model).portrait or "plain", "portraits") end
    end
    if foe then self:point(visibility.getScreenAngle(foe), isNew) end
end

function astray:point(turn, isNew)
    local x, y = math.cos(turn) * ARROW, math.sin(turn) * ARROW
    edge.putAt(self.window, self.window:part(self.path), turn, {
        math.min(-PORTRAIT, x - TIP), math.min(-PORTRAIT, y - TIP), math.max(PORTRAIT, x + TIP), math.max(PORTRAIT, y + TIP),
    }, isNew)
    self.window:part(self.path .. "/hand").LocalEulerAngles = Engine.Vector3(0, 0, math.deg(turn))
end

return astray
