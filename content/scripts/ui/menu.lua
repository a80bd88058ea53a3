-- The menu of the game: settings, and the ways back to the heroes and out of the game. The game goes on behind it, so it gives way
-- when a foe begins a fight, and when the hero falls.
local Gear = require("ui.gear")
local Keylist = require("ui.keylist")
local beings = require("beings")
local beside = require("ui.beside")
local choices = require("ui.choices")
local events = require("events")
local farewell = require("ui.farewell")
local figure = require("ui.figure")
local hint = require("ui.hint")
local plates = require("play.plates")
local session = require("session")
local target = require("play.target")
local window = require("window")

-- Seconds without a blow after which the next one begins another fight. Who opens the menu within them knows what goes on.
local CALM = 6

local Menu = window.kind("UI/Windows/menu.prefab")
-- The one that is open, and when a foe struck the hero last.
local shown, struck = nil, -CALM

-- "changed" hears whether it lies over the game.
function Menu:opened(changed)
    shown = self
    self:atEnd(function()
        shown = nil
        hint.rest(false)
        changed(false)
    end)
    hint.rest(true)
    changed(true)
    local isLowered = {}
    -- Under one mark for all of them stands what it means.
    local function note(part)
        return function(isAny)
            isLowered[part] = isAny
            self:show("panel/lowered", isLowered.choices or isLowered.sight or false)
        end
    end
    choices.bind(self, "panel/choices", { "music", "effects", "quality", "frames", "fullScreen" }, note("choices"))
    choices.bind(self, "panel/sight", { "players", "showEffects", "showPets", "showNames", "lock" }, note("sight"))
    local players = self:part("panel/sight/players", Engine.Slider)
    local function count(number) self:write("panel/sight/playersCount", ("%d"):format(number)) end
    self:listen(players.Changed, count)
    count(players.Value)
    beside.panel(self)
    beside.figure(self, "figure")
    figure.show(self, "figure")
    self:blur()
    self:click("panel/close", self.escape)
    self:click("panel/playOn", self.escape)
    self:click("panel/keys", function() self.page = Keylist:open() end)
    self:click("panel/gear", function() self.page = Gear:open() end)
    self:click("panel/heroes", session.toHeroes)
    self:click("panel/quit", farewell.start)
end

-- What lies behind is only a mood.
function Menu:blur()
    local blur = Engine.Camera.Main.SceneObject:AddComponent(Kestrun.Effect.RapidBlurEffect)
    plates.cover(true)
    self:atEnd(function()
        Engine.EngineObject.Destroy(blur)
        plates.cover(false)
    end)
end

-- The list of keys or of his gear takes its place.
function Menu:covered() self:show("panel", false) end
function Menu:uncovered() self:show("panel", true) end

local function giveWay()
    if not shown then return end
    if shown.page then shown.page:close() end
    shown:close()
end

events.listen(events.DAMAGE, function(hitter, id)
    if id ~= beings.heroId or not beings.all[hitter] or not target.isFoe(beings.all[hitter]) then return end
    local now = Engine.Time.RealNow
    if now - struck > CALM then giveWay() end
    struck = now
end)
events.listen(events.FALL, function(id)
    if id == beings.heroId then giveWay() end
end)

Menu.enter = Menu.close
Menu.escape = Menu.close

return Menu
