-- The hero has fallen. After a while he can get up at the shrine.
local routines = require("routines")
local window = require("window")

-- Seconds until he can get up.
local PATIENCE = 3

local Defeat = window.kind("UI/Windows/defeat.prefab")

-- Calls back when the player wants to go on.
function Defeat:opened(getUp)
    self.getUp = getUp
    self:show("panel/getUp", false)
    self:click("panel/getUp", self.enter)
    self:run(function()
        routines.wait(PATIENCE)
        self:show("panel/getUp", true)
    end)
end

function Defeat:enter()
    if not self:part("panel/getUp").SceneObject.ActiveSelf then return end
    self:close()
    self.getUp()
end

return Defeat
