-- What E would do now stands above whom it means, before it is pressed.
local beings = require("beings")
local camera = require("play.camera")
local design = require("design")
local errand = require("play.errand")
local events = require("events")
local gates = require("play.gates")
local meant = require("play.meant")
local target = require("play.target")
local texts = require("texts")
local touch = require("ui.touch")
local window = require("window")

local wrapper, helper = Kestrun.KxLuaWrapper, Kestrun.KxLuaHelper
-- By these numbers the client knows what hangs there and how.
local TEXT, OUTLINED = 0, 1
local FACE = "Fonts/WRYH.ttf"
local INK, GOLD = Engine.Color(0.08, 0.1, 0.17, 1), Engine.Color(0.98, 0.8, 0.42, 1)
-- In units of the design: the letters, their outline, and how high it hangs above a name, and where there is none.
local SIZE, LINE, ABOVE_NAME, ABOVE = 14, 1.5, 28, 6
-- Who has a name there.
local NAMED = { [beings.NPC] = true, [beings.PLAYER] = true, [beings.DROP] = true }
-- Who comes and goes all the time, and is never meant.
local ROAMING = { [beings.MONSTER] = true, [beings.PET] = true, [beings.DEPUTY] = true }
local BUSY = { [beings.BENDS] = true, [beings.SOARS] = true }
-- Seconds until it looks again, and metres above the middle of a gate.
local PAUSE, HIGH = 0.15, 1.2

local cue = {}
-- Whom it means and what the player does there, and what tells of that.
local whom, deed, sign
-- When it looks again, and how things stood as it did.
local due, seen = 0, nil

local function takeDown()
    if sign then wrapper.DestroyHudMesh(sign) end
    whom, deed, sign = nil, nil, nil
end

local function hang()
    local scale, isGate = design.scale(), not whom.kind
    sign = wrapper.CreateEntityHudMesh("mark", isGate and 0 or whom.id, TEXT, Engine.TextAlign.LowerCenter)
    wrapper.SetHudMeshAnchorOffset(sign, 0, 0)
    if isGate then wrapper.SetHudMeshAnchorPos(sign, whom.x, whom.y + whom.high + HIGH, whom.z) end
    -- Fingers have a button for it.
    local text = touch.isUsed and texts.deeds[deed] or texts.deed:format(texts.deeds[deed])
    wrapper.SetTextMeshProperties(sign, text, GOLD, helper.LoadResource(FACE, Engine.Font),
        math.floor(design.letters(SIZE) * scale + 0.5), Engine.FontStyle.Bold, OUTLINED, INK, LINE * scale)
    wrapper.SetHudMeshPixelOffset(sign, 0, (NAMED[whom.kind] and ABOVE_NAME or ABOVE) * scale)
end

-- In the midst of a fight E strikes, and nobody needs it for what he is about already.
local function isIdle(own)
    return window.isFree() and not errand.whom() and not target.isFighting() and not BUSY[own.state] and not beings.isFallen(own)
        and not beings.isGuest(own)
end

-- Another number when somebody has moved, come or gone, or the player looks elsewhere: while nothing happens there is nothing to do.
local function measure(own)
    local east, north = camera.direction(0, 1)
    local sum = own.x + 3 * own.z + 5 * east + 7 * north + (own.hp or 0) + (target.hasWon() and 11 or 0)
    for id, being in pairs(beings.all) do
        if not ROAMING[being.kind] then
            sum = sum + id % 1009 * (1 + being.x + 3 * being.z + (being.rideId or 0) + (being.driverId or 0) % 1009)
        end
    end
    return sum
end

-- What E would do now, by its name in "texts.deeds"; nil for nothing.
function cue.deed() return deed end

-- Each frame.
function cue.step()
    local own = beings.hero()
    local isShown = own ~= nil and isIdle(own)
    if not isShown then
        if whom then takeDown() end
        seen = nil
        return
    end
    if Engine.Time.RealNow < due then return end
    due = Engine.Time.RealNow + PAUSE
    local now = measure(own)
    if now == seen then return end
    seen = now
    local being, what = meant.byMeeting(gates.all())
    if not what then being = nil end
    if being == whom and what == deed then return end
    takeDown()
    whom, deed = being, what
    if being then hang() end
end

-- The client has taken it down with whoever had it.
events.listen(events.BEING_WENT, function(id)
    if whom and whom.id == id then whom, deed, sign = nil, nil, nil end
end)
events.listen(events.RESIZED, function()
    takeDown()
    seen = nil
end)
events.listen(events.SCENE_CHANGE, function() whom, deed, sign = nil, nil, nil end)

return cue
