-- Sound and picture.
local choices = require("ui.choices")
local settings = require("settings")
local window = require("window")

local Settings = window.kind("UI/Windows/settings.prefab")

function Settings:opened()
    choices.bind(self, "panel/choices", { "music", "effects", "quality", "frames" })
    self:click("panel/close", self.escape)
end

function Settings:escape()
    settings.save()
    self:close()
end

Settings.enter = Settings.escape

return Settings
