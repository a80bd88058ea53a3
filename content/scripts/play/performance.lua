-- While frames take too long, the client leaves out more and more of the picture, and each time says so by a code, as if it
-- were an error. What the player himself has changed stays. Nothing else comes back by itself: after a smooth minute he
-- gets again what he has chosen. He reads of each once for good, and then in the menu.
local entities = require("entities")
local events = require("events")
local messages = require("messages")
local settings = require("settings")
local texts = require("texts")

local SIMPLER_PICTURE = -99
-- Frames in a second that is smooth, and how many such seconds in a row it takes.
local SMOOTH, PATIENCE = 24, 60
-- How often in a scene. Where it becomes slow again and again, the simpler picture is the better one.
local MOST = 2

local performance = {}
local restored, smooth = 0, 0
local frames, second = 0, 0

-- Whether a code means that. The player reads of it at the edge of the game.
function performance.handleCode(code)
    if code ~= SIMPLER_PICTURE then return false end
    smooth = 0
    settings.keepChosen()
    if entities.getHero() then messages.addOnce("simpler", texts.message(code)) end
    return true
end

events.listen(events.SCENE_OPENED, function() restored, smooth = 0, 0 end)

-- Each frame.
function performance.step()
    local now = Engine.Time.RealNow
    frames = frames + 1
    if now - second < 1 then return end
    smooth = frames >= SMOOTH * (now - second) and smooth + 1 or 0
    frames, second = 0, now
    if smooth < PATIENCE or restored == MOST or not entities.getHero() then return end
    smooth = 0
    if not settings.restoreAll() then return end
    restored = restored + 1
    messages.addOnce("richer", texts.richer)
end

return performance
