-- Who somebody is, and how much life he has left: a portrait with name, level and bar, above the game. A shade has none.
local beings = require("beings")
local design = require("design")
local events = require("events")
local looks = require("looks")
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
    local made = setmetatable({ window = window, path = path .. "/", written = {}, being = false }, life)
    local figure = window:part(made.path .. "figure", Engine.Text)
    local function settle() figure.FontSize = design.letters(LETTERS) end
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
function life:show(being)
    if being ~= self.being then
        self.being, self.seen = being, nil
        self.window:show(self.path:sub(1, -2), being ~= nil)
        if being then
            self.window:show(self.path .. "portrait/level", being.level ~= nil)
            self.window:show(self.path .. "life", (being.hpMax or 0) > 0)
            self.window:part(self.path .. "life/left"):GetComponent(Engine.Image).Color = being.kind == beings.MONSTER and FOE or FRIEND
        end
        self.version = nil
    end
    if being and self.version ~= looks.version then
        self.version = looks.version
        local model = tables.row("model", being.model)
        local portrait = model and model.portrait or "plain"
        if HEROES[portrait] then portrait = portrait .. looks.ofBeing(being.id) end
        self.window:draw(self.path .. "portrait", portrait, "portraits")
    end
    if not being then return end
    self:write("name", being.name or "")
    self:write("portrait/level/number", tostring(being.level or ""))
    -- Who doesn't fight has neither.
    local most = being.hpMax or 0
    local left = beings.isFallen(being) and 0 or being.hp or most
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
