-- Shows an entity above the game: its portrait, name, level and health.
local design = require("design")
local entities = require("entities")
local events = require("events")
local outfits = require("outfits")
local routines = require("routines")
local tables = require("tables")

-- The portraits that also depend on what the hero wears.
local HERO_PORTRAITS = { dancer = true, archer = true }
local MONSTER_COLOR, DEFAULT_COLOR = Engine.Color(0.84, 0.35, 0.31, 1), Engine.Color(0.5, 0.68, 0.35, 1)
-- Lost health stays visible for this many seconds. Then it disappears by this fraction of the bar per second.
local LOSS_DELAY, LOSS_SPEED = 0.35, 0.8
-- A smaller fraction of the bar can't be drawn.
local MIN_FRACTION = 0.04
-- When the display has disappeared, it still catches clicks for this many seconds. Otherwise a late click would move the hero.
local CLICK_DELAY = 0.5
-- The font size of the number on the bar.
local NUMBER_SIZE = 13

local healthBar = {}
healthBar.__index = healthBar

-- Creates the display from a part of a window, which is made from "UI/Parts/being.prefab".
function healthBar.new(window, path)
    -- "shownValues" contains what each part shows at the moment.
    local self = setmetatable({ window = window, path = path, shownValues = {} }, healthBar)
    window:setVisible(path, false)
    local number = window:getPart(path .. "/figure", Engine.Text)
    local function updateFontSize() number.FontSize = design.getFontSize(NUMBER_SIZE) end
    window:onEvent(events.RESIZED, updateFontSize)
    updateFontSize()
    return self
end

function healthBar:setText(part, text)
    if self.shownValues[part] == text then return end
    self.shownValues[part] = text
    self.window:setText(self.path .. part, text)
end

-- Fills a bar, from 0 to 1.
function healthBar:setFraction(part, fraction)
    if self.shownValues[part] == fraction then return end
    self.shownValues[part] = fraction
    local bar = self.window:getPart(self.path .. part)
    bar.AnchorMax = Engine.Vector2(math.max(fraction, MIN_FRACTION), 1)
    bar.SceneObject:SetActive(fraction > 0)
end

-- Shows an entity, or hides everything with nil. Called in each frame.
function healthBar:update(entity)
    if entity ~= self.entity then self:changeEntity(entity) end
    if not entity then return end
    if self.outfitVersion ~= outfits.version then
        self.outfitVersion = outfits.version
        self:updatePortrait(entity)
    end
    self:setText("/name", entity.name or "")
    self:setText("/portrait/level/number", tostring(entity.level or ""))

    -- Entities that never fight have no health.
    local maxHealth = entity.hpMax or 0
    local health = entities.isDefeated(entity) and 0 or entity.hp or maxHealth
    self:setText("/figure", maxHealth > 0 and ("%d"):format(health) or "")
    if maxHealth > 0 then self:updateBars(math.max(0, math.min(health / maxHealth, 1))) end
end

function healthBar:changeEntity(entity)
    self.entity, self.lostFraction, self.outfitVersion = entity, nil, nil
    self.window:getPart(self.path, Engine.CanvasGroup).Alpha = entity and 1 or 0
    if not entity then
        self.window:run(function()
            routines.wait(CLICK_DELAY)
            if not self.entity then self.window:setVisible(self.path, false) end
        end)
        return
    end
    self.window:setVisible(self.path, true)
    self.window:setVisible(self.path .. "/portrait/level", entity.level ~= nil)
    self.window:setVisible(self.path .. "/life", (entity.hpMax or 0) > 0)
    local color = entity.kind == entities.MONSTER and MONSTER_COLOR or DEFAULT_COLOR
    self.window:getPart(self.path .. "/life/left", Engine.Image).Color = color
end

function healthBar:updatePortrait(entity)
    local model = tables.row("model", entity.model)
    local portrait = model and model.portrait or "plain"
    if HERO_PORTRAITS[portrait] then portrait = portrait .. outfits.getEntitySuffix(entity.id) end
    self.window:setSprite(self.path .. "/portrait", portrait, "portraits")
end

-- Updates the bar for the health, and the one behind it for the health that was lost just now.
function healthBar:updateBars(fraction)
    local now = Engine.Time.RealNow
    if not self.lostFraction or fraction > self.lostFraction then self.lostFraction = fraction end
    if fraction ~= self.fraction then self.fraction, self.changeTime = fraction, now end
    if now - self.changeTime > LOSS_DELAY then
        self.lostFraction = math.max(fraction, self.lostFraction - LOSS_SPEED * Engine.Time.RealDelta)
    end
    self:setFraction("/life/left", fraction)
    self:setFraction("/life/lost", self.lostFraction)
end

return healthBar
