-- The round gates between places. A hero who walks into one comes out in another place.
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

-- The type of gates in the file of a place.
local TELEPORTER = "Teleporter"
-- The key of the gate between the valley and the hollow in the files of both places. In the hollow, it is the entrance.
local ENTRANCE = "51"
-- The shape of a gate in metres: from its foot to its middle, from there to the outer edge of its stones, and how far
-- the stones stand out.
local MIDDLE_HEIGHT, OUTER_RADIUS, STONE_DEPTH = 1.45, 2.5, 0.5
-- A hero enters a gate at this distance from its middle in metres, and at this one in front of it.
local ENTER_DISTANCE, ENTER_DEPTH = 1.3, 0.7
-- Seconds for which the view ripples before the hero is in the other place, and the number of this effect.
local RIPPLE_DURATION, RIPPLE_EFFECT = 0.5, 4
-- Metres from the foot of a closed gate at which the player reads why it is closed.
local BARS_DISTANCE = 3
-- On the way into the hollow, the view also closes in a circle. If the server doesn't answer, it opens again after this
-- many seconds, and that takes this many more.
local CLOSED_DURATION, OPENING_DURATION = 3, 0.5
-- Where the hero arrives: at the other place's usual position, or at the one that the gate's row contains.
local DEFAULT_ARRIVAL, GATE_ARRIVAL = 0, 1

local gates = {}
-- The gates of this place. Each one has its position (x, y, z), "middleHeight" above that, the direction from which heroes
-- enter it (aheadX, aheadZ), and "destination", which comes from the place's file.
local placeGates = {}
-- Those of them that are entrances.
local entrances = {}
-- Whether the hero has been outside all gates in this place. A hero who arrives in a gate must leave it first.
local wasOutside = false
-- Whether the hero is at a closed gate.
local isAtBars = false

-- Returns how many metres a position is in front of a gate.
local function getDepth(gate, x, z) return (x - gate.x) * gate.aheadX + (z - gate.z) * gate.aheadZ end

-- Returns the gate in which an entity stands, or nil.
local function findEntered(entity)
    for _, gate in ipairs(placeGates) do
        local isNear = entities.getDistance(gate, entity) < ENTER_DISTANCE
        if isNear and getDepth(gate, entity.x, entity.z) < ENTER_DEPTH then return gate end
    end
    return nil
end

local function enter(gate)
    local destination, gatesHere = gate.destination, placeGates
    local position = destination.toPos or { 0, 0, 0 }
    task.stop()
    hero.stop()
    sounds.play("confirm")
    -- The effect lasts longer than the hero waits, so the view still ripples when the place changes.
    Kestrun.KxLuaWrapper.SetScreenEffect(RIPPLE_EFFECT, RIPPLE_DURATION * 2, 0, 0)
    if destination.sceneId == place.HOLLOW then
        Kestrun.KxLuaWrapper.PlaySceneMaskEffect(RIPPLE_DURATION, CLOSED_DURATION, OPENING_DURATION)
    end

    routines.start(function()
        routines.wait(RIPPLE_DURATION)
        -- The hero may already have come to another place for a different reason.
        if placeGates ~= gatesHere then return end
        local arrival = destination.isToSpawnPos and DEFAULT_ARRIVAL or GATE_ARRIVAL
        Kestrun.KxLuaHelper.DoSchemeChangeScene(destination.sceneId, position[1], position[2], position[3], arrival)
    end)
end

-- Returns the gate that the player has clicked, or nil. The arguments are the clicked position, which can be on the
-- gate's stones or behind the gate. Clicks on the ground in front of a gate don't count, and neither do those from behind it.
function gates.findClicked(x, y, z)
    local eye = Engine.Camera.Main.Transform.Position
    for _, gate in ipairs(placeGates) do
        local isClickedFromFront = getDepth(gate, eye.X, eye.Z) > STONE_DEPTH and getDepth(gate, x, z) < STONE_DEPTH
        if isClickedFromFront and clicks.passesNear(x, y, z, gate.x, gate.y + MIDDLE_HEIGHT, gate.z, OUTER_RADIUS) then return gate end
    end
    return nil
end

-- Returns the gates of this place through which the hero can go. While the guardian of the place isn't defeated, only the
-- entrance counts: on the path to another gate, the hero would wake the guardian, and the bars would close.
function gates.getOpen()
    if bars.areClosed() then return {} end
    local guardian = place.findGuardian()
    if not guardian or guardian.isDead then return placeGates end
    return entrances
end

-- Tells the player why the gates are closed, if they are.
function gates.explainBars()
    if bars.areClosed() then reasons.show(texts.gateBarred) end
end

local function isNearBars(heroEntity)
    if not bars.areClosed() then return false end
    for _, gate in ipairs(placeGates) do
        if entities.getDistance(gate, heroEntity) < BARS_DISTANCE then return true end
    end
    return false
end

-- Runs in each frame.
function gates.step()
    local heroEntity = entities.getHero()
    if not heroEntity then return end

    local gate = findEntered(heroEntity)
    -- A passenger stays in this place when the driver leaves it.
    if gate and wasOutside and not entities.isPassenger(heroEntity) then enter(gate) end
    wasOutside = not gate

    local wasAtBars = isAtBars
    isAtBars = isNearBars(heroEntity)
    if isAtBars and not wasAtBars then gates.explainBars() end
end

local function createGate(object)
    local x, y, z = table.unpack(object.spawnPos)
    local yaw = math.rad(object.spawnRot and object.spawnRot[2] or 0)
    return {
        x = x, y = y, z = z, middleHeight = MIDDLE_HEIGHT,
        aheadX = math.sin(yaw), aheadZ = math.cos(yaw),
        destination = object.data.teleporters[1],
    }
end

events.listen(events.SCENE_OPENED, function()
    placeGates, entrances, wasOutside = {}, {}, false
    for key, object in pairs(place.loadInhabitants().doodad) do
        if object.type == TELEPORTER then
            local gate = createGate(object)
            placeGates[#placeGates + 1] = gate
            if key == ENTRANCE then entrances[#entrances + 1] = gate end
        end
    end
end)
events.listen(events.SCENE_CHANGE, function() placeGates, entrances = {}, {} end)
events.listen(events.SCENE_CHANGE_RESULT, function(_, isAllowed)
    if not isAllowed then Kestrun.KxLuaWrapper.StopSceneMaskEffect() end
end)

return gates
