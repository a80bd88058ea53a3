-- Keys and mouse over the open game. Each press is answered in its frame, but for what the player presses before he sees the place:
-- that does nothing, then or later. Only keys that still lead the hero count from then on.
local beings = require("beings")
local camera = require("play.camera")
local clicks = require("clicks")
local cue = require("play.cue")
local curtain = require("curtain")
local drag = require("play.drag")
local errand = require("play.errand")
local events = require("events")
local gates = require("play.gates")
local gestures = require("play.gestures")
local hero = require("play.hero")
local hold = require("play.hold")
local horizon = require("play.horizon")
local insist = require("play.insist")
local keys = require("keys")
local pointer = require("pointer")
local press = require("play.press")
local riding = require("play.riding")
local target = require("play.target")
local things = require("play.things")

local input, key = Engine.Input, Engine.Key
-- Degrees in a second by which a running hero turns.
local TURN = 720

local controls = {}
-- How far the player leans a stick to the right and up, and whether he has just begun to.
local leanX, leanY, isLeaning = 0, 0, false
-- Degrees: where the hero runs while keys lead him, and where they point.
local heading, aim

local function isReady() return beings.hero() ~= nil and not curtain.isClosed() end

local function lead(degrees)
    heading = degrees
    hero.steer(math.sin(math.rad(degrees)), math.cos(math.rad(degrees)))
end

-- Where the keys point, also when he still runs round a bend to there.
local function roll()
    if hero.isSteered() then lead(aim) end
    if hero.roll() then errand.leaveFight() end
end

local ACTIONS = {
    { key.D1, function() errand.strike(1) end },
    { key.D2, function() errand.strike(2) end },
    { key.D3, function() errand.strike(3) end },
    { key.D4, function() errand.strike(4) end },
    { key.D5, function() gestures.begin("wave") end },
    { key.D6, function() gestures.begin("dance") end },
    { key.D7, function() gestures.begin("sit") end },
    { key.Space, roll },
    { key.R, function() if riding.toggle() then errand.leaveFight() end end },
    { key.E, cue.meet },
    { key.Tab, errand.turn },
}

-- Who runs turns round a bend, however suddenly the keys change.
local function turnTo()
    if not heading then return aim end
    local way = (aim - heading + 180) % 360 - 180
    local most = TURN * Engine.Time.RealDelta
    return heading + math.max(-most, math.min(way, most))
end

local function stand()
    heading = nil
    hero.steer(0, 0)
end

-- Whether the player leads him anew, and not still.
local function takesLead()
    local isNew = isLeaning or keys.areLeading()
    isLeaning = false
    return isNew
end

local function isBusy() return errand.isOn() or press.isWaiting() or beings.hero().state ~= beings.STANDS end

local function walk()
    local isNew = takesLead()
    local right, up = keys.lead()
    right, up = right + leanX, up + leanY
    if right == 0 and up == 0 then
        stand()
        return
    end
    -- What he was sent to do meanwhile comes before keys that are only still held.
    if heading and not hero.isSteered() and not isNew and isBusy() then return end
    errand.stop()
    hold.forget()
    press.lead(isNew)
    local x, z = camera.direction(right, up)
    aim = math.deg(math.atan(x, z))
    lead(turnTo())
end

-- He arrives with the land before him, not the player.
events.listen(events.BEING_CAME, function(id)
    if id ~= beings.heroId then return end
    heading = nil
    hero.face(Engine.Camera.Main.Transform.EulerAngles.Y)
end)

-- Whose name the player has clicked, which lies before the ground; nil for one with whom he can do nothing.
local function named()
    local there = input.MousePosition
    local being = beings.all[Kestrun.KxLuaWrapper.GetNamedAt(there.X, there.Y)]
    if being and errand.isFor(being) then return being end
    if being then target.look(being) end
end

-- Whom a click means that met both somebody's name and somebody else: the nearer one. Kites and stones are met in the air beside them,
-- too, and don't come before a name.
local function choose(owner, being)
    if not being or not owner then return being or owner end
    if being.kind == beings.DOODAD or not errand.isFor(being) then return owner end
    local eye = Engine.Camera.Main.Transform.Position
    local place = { x = eye.X, z = eye.Z }
    return beings.distance(place, owner) < beings.distance(place, being) and owner or being
end

local function goTo(being)
    insist.note(being)
    errand.to(being)
end

events.listen(events.BEING_TOUCHED, function(id)
    local being = isReady() and choose(named(), beings.all[id])
    if not being then return end
    if not target.isFoe(being) then being = insist.foe() or being end
    if errand.isFor(being) then
        goTo(being)
    else
        target.look(being)
        horizon.pass()
        clicks.pass(id)
    end
end)

-- Whether a click that ends there went to a name, or to something that the client doesn't know. The hero sets out for it.
local function meets(x, y, z)
    local thing, gate = named() or insist.foe(x, y, z) or things.at(x, y, z) or target.at(x, y, z), gates.at(x, y, z)
    if thing then
        goTo(thing)
    elseif gate then
        gates.explain()
        errand.walkTo(gate.x, gate.y, gate.z)
    end
    return thing ~= nil or gate ~= nil
end

events.listen(events.GROUND_TOUCHED, function(x, y, z)
    if not isReady() or meets(x, y, z) then return end
    errand.walkTo(x, y, z)
    hold.begin()
end)

function controls.lean(x, y)
    isLeaning = isLeaning or leanX == 0 and leanY == 0 and (x ~= 0 or y ~= 0)
    leanX, leanY = x, y
end

local function act(isMeant)
    for _, action in ipairs(ACTIONS) do
        if isMeant(action[1]) then
            beings.locateAll()
            action[2]()
        end
    end
end

-- What a key does, for whoever has none.
function controls.press(code)
    if isReady() then act(function(key) return key == code end) end
end

-- Keys and fingers are needed elsewhere.
function controls.release()
    leanX, leanY = 0, 0
    stand()
    hold.forget()
    horizon.forget()
end

events.listen(events.SCENE_CHANGE, controls.release)

-- Each frame in which no window lies over the game.
function controls.step()
    if not isReady() then return end
    walk()
    horizon.step(meets)
    hold.step()
    act(input.GetKeyDown)
    drag.step()
    if input.Scroll.Y ~= 0 and not pointer.isOverWindow() then camera.zoom(input.Scroll.Y) end
end

return controls
