-- While a story is told: dark strips above and below the picture. Escape goes on to its end, but not when it was still meant for what
-- was there before. A click brings a button that does so, too: whoever still strikes at a foe who has just fallen wants to see that.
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
    self:listen(self:part("all", Engine.Button).Clicked, function() self:show("skip", true) end)
    self:click("skip", goOn)
end

return Story
