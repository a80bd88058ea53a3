-- Where the hero arrives, gets up, mounts or gets off he may stand in somebody. Then he steps aside.
local beings = require("beings")
local data = require("data")
local hero = require("play.hero")
local press = require("play.press")
local riding = require("play.riding")
local room = require("room")
local routines = require("routines")

-- Seconds until he is in the saddle, or where the server puts him.
local SETTLES = 0.4
-- How he is there.
local ON_FOOT, RIDES, LIES = 1, 2, 3

local aside = {}
local last = ON_FOOT

local function posture(own) return beings.isFallen(own) and LIES or riding.isOn(own) and RIDES or ON_FOOT end

function aside.step()
    local own = beings.hero()
    local width = riding.isOn(own) and riding.WIDTH or room.WIDTH
    if own.state ~= beings.STANDS or press.isWaiting() or beings.isFallen(own) or hero.isSteered() or beings.isGuest(own) then return end
    if room.isFree(own, own, width) then return end
    local place = room.near(own, width)
    if place then hero.walkTo(place.x, place.y, place.z) end
end

data.listen(data.HERO, function()
    local own = beings.hero()
    if not own or posture(own) == last then return end
    last = posture(own)
    routines.start(function()
        routines.wait(SETTLES)
        if beings.hero() == own then aside.step() end
    end)
end)

return aside
