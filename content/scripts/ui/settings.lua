-- The window with the settings for sound and graphics. It is opened before the login. In the game, the menu has these settings, too.
local settingControls = require("ui.settingControls")
local window = require("window")

local Settings = window.kind("UI/Windows/settings.prefab")

function Settings:onOpened()
    settingControls.bind(self, "panel/choices", { "music", "effects", "quality", "frames", "fullScreen" })
    self:onClick("panel/close", self.close)
end

Settings.enter = Settings.close
Settings.escape = Settings.close

return Settings
