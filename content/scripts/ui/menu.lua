-- The menu of the game: settings, and the ways back to the heroes and out of the game.
local Keylist = require("ui.keylist")
local beside = require("ui.beside")
local choices = require("ui.choices")
local farewell = require("ui.farewell")
local figure = require("ui.figure")
local plates = require("play.plates")
local session = require("session")
local window = require("window")

local Menu = window.kind("UI/Windows/menu.prefab")

function Menu:opened()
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
    self:click("panel/keys", function() Keylist:open() end)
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

-- The list of keys takes its place.
function Menu:covered() self:show("panel", false) end
function Menu:uncovered() self:show("panel", true) end

Menu.enter = Menu.close
Menu.escape = Menu.close

return Menu
