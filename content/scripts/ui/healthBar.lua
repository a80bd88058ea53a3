-- Who somebody is, and how much life he has left: a portrait with name, level and bar, above the game. A shade has none.
local entities = require("entities")
local design = require("design")
local events = require("events")
local outfits = require("outfits")
local tables = require("tables")

-- Of these there are others with what a hero can find.
local HEROES = { dancer = true, archer = true }
-- Of beasts, and of all others.
local FOE, FRIEND = Engine.Color(0.84, 0.35, 0.31, 1), Engine.Color(0.5, 0.68, 0.35, 1)
-- What a blow has taken stays in sight for so many seconds, then goes by so much of the bar in a second.
local PATIENCE, SPEED = 0.35, 0.8
-- A smaller part of the bar can't be drawn.
local LEAST = 0.04
-- Of the number on it.
local LETTERS = 13

local life = {}
life.__index = life

-- "path" is that of a part made from "UI/Parts/being.prefab".
function life.at(window, path)
    local made = setmetatable({ window = window, path = path .. "/", written = {}, entity = false }, life)
    local figure = window:part(made.path .. "figure", Engine.Text)
    local function settle() figure.FontSize = design.getFontSize(LETTERS) end
    window:on(events.RESIZED, settle)
    settle()
    return made
end

function life:write(path, text)
    if self.written[path] == text then return end
    self.written[path] = text
    self.window:write(self.path .. path, text)
end

function life:fill(path, part)
    if self.written[path] == part then return end
    self.written[path] = part
    local bar = self.window:part(self.path .. path)
    bar.AnchorMax = Engine.Vector2(math.max(part, LEAST), 1)
    bar.SceneObject:SetActive(part > 0)
end

-- Each frame; nil hides all of it.
function life:show(entity)
    if entity ~= self.entity then
        self.entity, self.seen = entity, nil
        self.window:show(self.path:sub(1, -2), entity ~= nil)
        if entity then
            self.window:show(self.path .. "portrait/level", entity.level ~= nil)
            self.window:show(self.path .. "life", (entity.hpMax or 0) > 0)
            self.window:part(self.path .. "life/left"):GetComponent(Engine.Image).Color = entity.kind == entities.MONSTER and FOE or FRIEND
        end
        self.version = nil
    end
    if entity and self.version ~= outfits.version then
        self.version = outfits.version
        local model = tables.row("model", entity.model)
        local portrait = model and model.portrait or "plain"
        if HEROES[portrait] then portrait = portrait .. outfits.getEntitySuffix(entity.id) end
        self.window:draw(self.path .. "portrait", portrait, "portraits")
    end
    if not entity then return end
    self:write("name", entity.name or "")
    self:write("portrait/level/number", tostring(entity.level or ""))
    -- Who doesn't fight has neither.
    local most = entity.hpMax or 0
    local left = entities.isDefeated(entity) and 0 or entity.hp or most
    self:write("figure", most > 0 and ("%d"):format(left) or "")
    if most > 0 then self:drain(math.max(0, math.min(left / most, 1))) end
end

function life:drain(left)
    local now = Engine.Time.RealNow
    if not self.seen or left > self.seen then self.seen = left end
    if left ~= self.left then self.left, self.changed = left, now end
    if now - self.changed > PATIENCE then self.seen = math.max(left, self.seen - SPEED * Engine.Time.RealDelta) end
    self:fill("life/left", left)
    self:fill("life/lost", self.seen)
end

return life
