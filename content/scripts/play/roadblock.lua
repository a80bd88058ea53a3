-- Tells players who come to one of the closed ends of the valley's road why it is closed, and where they can go
-- instead.
local entities = require("entities")
local hint = require("hint")
local place = require("place")
local texts = require("texts")

-- The position of each obstacle, the name of its text, and from how many metres the player reads the text.
local OBSTACLES = {
    { x = -8.2, z = -20.7, text = "roadblock", distance = 3.5 },
    { x = -4, z = 35.9, text = "fallenTree", distance = 5 },
}
-- Metres from an obstacle. After the hero was this far away, the text can appear again.
local RESET_DISTANCE = 12

local roadblock = {}

-- Runs in each frame.
function roadblock.step()
    local hero = place.id == place.VALLEY and entities.getHero()
    for _, obstacle in ipairs(OBSTACLES) do
        local distance = hero and entities.getDistance(obstacle, hero) or RESET_DISTANCE
        if distance < obstacle.distance and not obstacle.wasShown then
            hint.showImportant(texts[obstacle.text])
            obstacle.wasShown = true
        elseif distance >= RESET_DISTANCE then
            obstacle.wasShown = false
        end
    end
end

return roadblock
