-- Restores the graphics after the client has reduced them because frames took too long. The client reports each
-- reduction with an error code.
--
-- What the player has changed in the settings stays as it is. All other settings return to their chosen values after a
-- smooth minute. The player reads only once that the graphics were reduced or restored; after that, the menu shows it.
local entities = require("entities")
local events = require("events")
local messages = require("messages")
local settings = require("settings")
local texts = require("texts")

-- The error code of a reduction.
local GRAPHICS_REDUCED = -99
-- Frames per second that are smooth, and how many smooth seconds in a row are needed.
local SMOOTH_RATE, SMOOTH_SECONDS = 24, 60
-- How often the graphics are restored in one scene. If they are reduced again and again, the reduced ones are better.
local MAX_RESTORES = 2

local performance = {}
-- How often the graphics were restored in this scene, and for how many seconds in a row the frames have been smooth.
local restoreCount, smoothSeconds = 0, 0
-- The frames since the last measurement, and when that was.
local frameCount, measureTime = 0, 0

-- Handles an error code of the client. Returns false if it has nothing to do with the graphics.
function performance.handleCode(code)
    if code ~= GRAPHICS_REDUCED then return false end
    smoothSeconds = 0
    settings.keepChosen()
    if entities.getHero() then messages.addOnce("simpler", texts.message(code)) end
    return true
end

events.listen(events.SCENE_OPENED, function() restoreCount, smoothSeconds = 0, 0 end)

-- Runs in each frame.
function performance.step()
    local now = Engine.Time.RealNow
    frameCount = frameCount + 1
    local elapsed = now - measureTime
    if elapsed < 1 then return end
    local isSmooth = frameCount >= SMOOTH_RATE * elapsed
    smoothSeconds = isSmooth and smoothSeconds + 1 or 0
    frameCount, measureTime = 0, now

    if smoothSeconds < SMOOTH_SECONDS or restoreCount == MAX_RESTORES or not entities.getHero() then return end
    smoothSeconds = 0
    local hasRestored = settings.restoreAll()
    if not hasRestored then return end
    restoreCount = restoreCount + 1
    messages.addOnce("richer", texts.qualityRestored)
end

return performance
