-- Sound and picture.
local choices = require("ui.settingControls")
local window = require("window")

local Settings = window.kind("UI/Windows/settings.prefab")

function Settings:opened()
    choices.bind(self, "panel/choices", { "music", "effects", "quality", "frames", "fullScreen" })
    self:click("panel/close", self.close)
end

Settings.enter = Settings.close
Settings.escape = Settings.close

return Settings
