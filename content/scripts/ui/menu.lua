-- The menu of the game: settings, and the way back to the heroes.
local choices = require("ui.choices")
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
    self:click("panel/close", self.escape)
    self:click("panel/playOn", self.escape)
    self:click("panel/heroes", session.toHeroes)
end

function Menu:escape()
    settings.save()
    self:close()
end

Menu.enter = Menu.escape

return Menu
