-- The round gates between the places: whoever walks into one comes out elsewhere.
local bars = require("hollow.bars")
local entities = require("entities")
local clicks = require("clicks")
local task = require("play.task")
local events = require("events")
local hero = require("play.hero")
local place = require("place")
local reasons = require("play.reasons")
local routines = require("routines")
local sounds = require("sounds")
local texts = require("texts")

local TELEPORTER = "Teleporter"
-- Where one sees a gate: metres from its foot to its middle, from there to the edge of its stones, and how far these stand out.
local HIGH, WIDE, STONES = 1.45, 2.1, 0.4
-- Who is in a gate: metres from its middle, and straight before it. Seconds for which the picture ripples until one is away.
local INSIDE, SILL, RIPPLING = 1.3, 0.7, 0.5
local RIPPLE = 4
-- Metres from its foot within which one has come to a gate that is barred.
local BARRED = 3
-- On the way into the hollow the picture closes in a circle meanwhile. Had no answer come after so many seconds, it would open
-- again, in so many.
local CLOSED, OPENING = 3, 0.5
-- How one arrives: where the place has it, or where the gate says.
local USUAL, THERE = 0, 1

local gates = {}
-- Those of this place: where they stand (x, y, z) and how high their middle is, where one comes from (aheadX, aheadZ), and the "way" on
-- which they lead.
local around = {}
-- Who arrives in a gate, or is sent back from it, has to leave it first.
local isOutside = false
-- He stands before bars.
local isHeld = false

-- How many metres a place lies before a gate.
local function before(gate, x, z) return (x - gate.x) * gate.aheadX + (z - gate.z) * gate.aheadZ end

local function find(entity)
    for _, gate in ipairs(around) do
        if entities.getDistance(gate, entity) < INSIDE and before(gate, entity.x, entity.z) < SILL then return gate end
    end
end

local function enter(gate)
    local way, here = gate.way, around
    local to = way.toPos or { 0, 0, 0 }
    task.stop()
    hero.stop()
    sounds.play("confirm")
    Kestrun.KxLuaWrapper.SetScreenEffect(RIPPLE, RIPPLING * 2, 0, 0)
    if way.sceneId == place.HOLLOW then Kestrun.KxLuaWrapper.PlaySceneMaskEffect(RIPPLING, CLOSED, OPENING) end
    routines.start(function()
        routines.wait(RIPPLING)
        -- Something else may have led him away meanwhile.
        if around ~= here then return end
        Kestrun.KxLuaHelper.DoSchemeChangeScene(way.sceneId, to[1], to[2], to[3], way.isToSpawnPos and USUAL or THERE)
    end)
end

-- The gate into which a click went that is heard from a place on the ground; nil for none, such as for the ground before a gate. From
-- behind the camera looks past it.
function gates.findClicked(x, y, z)
    local eye = Engine.Camera.Main.Transform.Position
    for _, gate in ipairs(around) do
        local isAhead = before(gate, eye.X, eye.Z) > STONES and before(gate, x, z) < STONES
        if isAhead and clicks.passesNear(x, y, z, gate.x, gate.y + HIGH, gate.z, WIDE) then return gate end
    end
end

-- Those of this place that are open.
function gates.getOpen() return bars.areClosed() and {} or around end

-- Whoever wants to go through one reads why he can't while it is barred.
function gates.explainBars()
    if bars.areClosed() then reasons.show(texts.barred) end
end

local function isBarred(own)
    if not bars.areClosed() then return false end
    for _, gate in ipairs(around) do
        if entities.getDistance(gate, own) < BARRED then return true end
    end
    return false
end

-- Each frame.
function gates.step()
    local own = entities.getHero()
    if not own then return end
    local gate = find(own)
    -- Who sits behind a rider gets off there.
    if gate and isOutside and not entities.isPassenger(own) then enter(gate) end
    isOutside = not gate
    local wasHeld = isHeld
    isHeld = isBarred(own)
    if isHeld and not wasHeld then gates.explainBars() end
end

events.listen(events.SCENE_OPENED, function()
    around, isOutside = {}, false
    for _, thing in pairs(place.loadInhabitants().doodad) do
        if thing.type == TELEPORTER then
            local x, y, z = table.unpack(thing.spawnPos)
            local turn = math.rad(thing.spawnRot and thing.spawnRot[2] or 0)
            around[#around + 1] = {
                x = x, y = y, z = z, high = HIGH, aheadX = math.sin(turn), aheadZ = math.cos(turn), way = thing.data.teleporters[1],
            }
        end
    end
end)
events.listen(events.SCENE_CHANGE, function() around = {} end)
events.listen(events.PATH_RESULT, function(_, isFree)
    if not isFree then Kestrun.KxLuaWrapper.StopSceneMaskEffect() end
end)

return gates
