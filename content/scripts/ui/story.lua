-- While a story is told: dark strips above and below the picture. Escape or a click goes on to its end, but not one that was still
-- meant for what was there before.
local window = require("window")

local Story = window.kind("UI/Windows/story.prefab")

-- Seconds until the player has seen that it's told.
local SEEING = 1.2

function Story:opened(skip)
    local began = Engine.Time.RealNow
    local function goOn()
        if Engine.Time.RealNow > began + SEEING then skip() end
    end
    self.escape = goOn
    self.enter = goOn
    self:click("all", goOn)
end

return Story
