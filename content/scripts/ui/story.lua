-- The window during a story scene: dark strips above and below the picture. Escape skips the story. After a click there is also a button
-- for that. The click itself doesn't skip anything, because players still click to attack a foe when the story of its defeat begins.
local window = require("window")

local Story = window.kind("UI/Windows/story.prefab")

-- The story can't be skipped within this many seconds, because the player may not have noticed it yet.
local MIN_TIME = 1.2

-- "skip" is called if the player wants to skip the story.
function Story:onOpened(skip)
    local startTime = Engine.Time.RealNow
    local function trySkip()
        if Engine.Time.RealNow > startTime + MIN_TIME then skip() end
    end
    self.escape = trySkip
    self.enter = trySkip
    self:listen(self:getPart("all", Engine.Button).Clicked, function() self:setVisible("skip", true) end)
    self:onClick("skip", trySkip)
end

return Story
