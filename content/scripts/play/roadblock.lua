-- The way to the town is barred. Whoever comes to look at that is told why.
local beings = require("beings")
local hint = require("ui.hint")
local place = require("place")
local texts = require("texts")

local VALLEY = 1001
local LOGS = { x = -8.2, z = -20.7 }
-- Metres to them at which one reads it, and from which on one may read it again.
local NEAR, AWAY = 3.5, 12

local roadblock = {}
local isTold = false

-- Each frame.
function roadblock.step()
    local own = place.id == VALLEY and beings.hero()
    local distance = own and beings.distance(LOGS, own) or AWAY
    if distance < NEAR and not isTold then hint.tell(texts.roadblock) end
    isTold = distance < NEAR or isTold and distance < AWAY
end

return roadblock
