-- The menu of the game: settings, and the way back to the heroes.
local choices = require("ui.choices")
local events = require("events")
local figure = require("ui.figure")
local session = require("session")
local settings = require("settings")
local window = require("window")

local Menu = window.kind("UI/Windows/menu.prefab")

function Menu:opened()
    choices.bind(self, "panel/choices", { "music", "effects", "quality", "frames" })
    choices.bind(self, "panel/sight", { "players", "showEffects", "showPets", "showNames", "lock" })
    local players = self:part("panel/sight/players", Engine.Slider)
    local function count(number) self:write("panel/sight/playersCount", ("%d"):format(number)) end
    self:listen(players.Changed, count)
    count(players.Value)
    figure.show(self, "figure")
    self:blur()
    self:click("panel/close", self.escape)
    self:click("panel/playOn", self.escape)
    self:click("panel/heroes", session.toHeroes)
end

-- What lies behind is only a mood.
function Menu:blur()
    local blur = Engine.Camera.Main.SceneObject:AddComponent(Kestrun.Effect.RapidBlurEffect)
    events.raise(events.NAMES, 0, true)
    table.insert(self.endings, function()
        Engine.EngineObject.Destroy(blur)
        events.raise(events.NAMES, settings.get("showNames"))
    end)
end

function Menu:escape()
    settings.save()
    self:close()
end

Menu.enter = Menu.escape

return Menu
