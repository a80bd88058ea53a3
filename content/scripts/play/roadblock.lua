-- Both ends of the road are barred. Whoever comes to look at that is told why, and where it is open.
local entities = require("entities")
local hint = require("hint")
local place = require("place")
local texts = require("texts")

-- What lies there: its text, and how many metres from its middle one reads that.
local BARS = {
    { x = -8.2, z = -20.7, text = "roadblock", near = 3.5 },
    { x = -4, z = 35.9, text = "fallenTree", near = 5 },
}
-- So many metres away one may read it again.
local AWAY = 12

local roadblock = {}

-- Each frame.
function roadblock.step()
    local own = place.id == place.VALLEY and entities.getHero()
    for _, bar in ipairs(BARS) do
        local distance = own and entities.getDistance(bar, own) or AWAY
        if distance < bar.near and not bar.isTold then hint.showImportant(texts[bar.text]) end
        bar.isTold = distance < bar.near or bar.isTold and distance < AWAY
    end
end

return roadblock
