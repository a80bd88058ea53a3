-- While a story is told: dark strips above and below the picture. Escape or a click goes on to its end.
local window = require("window")

local Story = window.kind("UI/Windows/story.prefab")

function Story:opened(skip)
    self.escape = skip
    self.enter = skip
    self:click("all", skip)
end

return Story
