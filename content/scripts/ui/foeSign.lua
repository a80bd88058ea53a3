-- A sign at the edge of the screen that points at the foe whom the hero fights, while the player can't see that foe.
local edgeSigns = require("ui.edgeSigns")
local entities = require("entities")
local task = require("play.task")
local tables = require("tables")
local target = require("play.target")
local visibility = require("visibility")

-- In design units: the radius of the portrait, the distance from its middle to that of the arrow, and the radius of the arrow.
local PORTRAIT_RADIUS, ARROW_DISTANCE, ARROW_RADIUS = 23, 40, 16
-- The sign appears when the foe has been invisible for this many seconds.
local DELAY = 0.3

local foeSign = {}
foeSign.__index = foeSign

-- Creates the sign from a part of a window, which is made from "UI/Parts/astray.prefab".
function foeSign.new(window, path)
    return setmetatable({ window = window, path = path, lastSeen = 0, bounds = {} }, foeSign)
end

-- Returns the foe that the hero attacks, or else the nearest one that has just fought with it. Returns nil if the player sees them.
local function findInvisibleFoe(hero)
    local attacked = task.getFoe()
    if attacked then return not visibility.isPartlyOnScreen(attacked) and attacked or nil end
    local nearest
    for _, entity in pairs(entities.all) do
        if target.isOpponent(entity) and not visibility.isPartlyOnScreen(entity) then
            local isNearest = not nearest or entities.getDistance(hero, entity) < entities.getDistance(hero, nearest)
            if isNearest then nearest = entity end
        end
    end
    return nearest
end

-- Returns the foe that needs a sign now, or nil.
function foeSign:findFoe(isEnabled)
    local hero, now = entities.getHero(), Engine.Time.RealNow
    local canFight = isEnabled and hero and not entities.isDefeated(hero)
    local foe = canFight and findInvisibleFoe(hero) or nil
    if not foe then self.lastSeen = now end
    return now >= self.lastSeen + DELAY and foe or nil
end

-- Called in each frame.
function foeSign:step(isEnabled)
    local foe = self:findFoe(isEnabled)
    local isNew = foe ~= self.foe
    if isNew then
        self.foe = foe
        self.window:setVisible(self.path, foe ~= nil)
        if foe then self.window:setSprite(self.path, tables.row("model", foe.model).portrait or "plain", "portraits") end
    end
    if foe then self:pointTo(visibility.getScreenAngle(foe), isNew) end
end

function foeSign:pointTo(angle, isNew)
    local arrowX, arrowY = math.cos(angle) * ARROW_DISTANCE, math.sin(angle) * ARROW_DISTANCE
    local bounds = self.bounds
    bounds.left = math.min(-PORTRAIT_RADIUS, arrowX - ARROW_RADIUS)
    bounds.bottom = math.min(-PORTRAIT_RADIUS, arrowY - ARROW_RADIUS)
    bounds.right = math.max(PORTRAIT_RADIUS, arrowX + ARROW_RADIUS)
    bounds.top = math.max(PORTRAIT_RADIUS, arrowY + ARROW_RADIUS)
    edgeSigns.moveToEdge(self.window, self.window:getPart(self.path), angle, bounds, isNew)
    self.window:getPart(self.path .. "/hand").LocalEulerAngles = Engine.Vector3(0, 0, math.deg(angle))
end

return foeSign
