-- Kites on lines. A hero who takes hold of one is lifted up to the ridge.
local entities = require("entities")
local data = require("data")
local effects = require("effects")
local hint = require("hint")
local messages = require("messages")
local place = require("place")
local actions = require("play.actions")
local riding = require("play.riding")
local spacing = require("spacing")
local routines = require("routines")
local sounds = require("sounds")
local tables = require("tables")
local texts = require("texts")
local paths = require("paths")

local wrapper = Kestrun.KxLuaWrapper
-- The type of kites in the table "doodad".
local KITE_TYPE = 6
-- Rows of the table "effect": the wind around a kite, and, for each calling, the small kite in the hand of a flying
-- hero.
local WIND_EFFECT, HAND_KITE_EFFECTS = 15, { 17, 18 }
-- Metres from a kite to which a path must lead.
local REACH = 2
-- Metres from a kite to another player who has taken hold of it, and may already have moved a little.
local PLAYER_DISTANCE = 4

local kites = {}

function kites.isKite(entity)
    return entity.kind == entities.DOODAD and tables.row("doodad", entity.row).doodadType == KITE_TYPE
end

-- Returns whether an entity is a kite below the cliff on which the hero stands. Such a kite would only lift the hero to
-- where it is already.
function kites.isBelowHero(entity) return kites.isKite(entity) and paths.isAbove(entities.getHero(), entity) end

-- Returns where the hero should walk first to get to a goal: to a kite, if the way with it is shorter, or else to the
-- goal itself.
function kites.findWaypoint(hero, goal)
    local best, minLength = goal, nil
    for _, entity in pairs(entities.all) do
        if kites.isKite(entity) and paths.isAbove(goal, entity) then
            local pathEnd, length = paths.measure(hero, entity)
            length = length + entities.getDistance(entity, goal)
            if not minLength then
                local _, lengthOnFoot = paths.measure(hero, goal)
                minLength = lengthOnFoot
            end
            if length < minLength and paths.isWithinReach(pathEnd, entity, REACH) then best, minLength = entity, length end
        end
    end
    return best
end

-- Returns the rows of "jump_path" along which a kite can lift a hero. The list begins at index 0. Most kites use those
-- in the parameter "kiteWays". If the place's file has another one for this kite, it is the only one.
local function getFlights(kite)
    local default = tables.list("kiteWays")
    for _, object in pairs(place.loadInhabitants().doodad) do
        if object.id == kite.spawnId then
            local ownFlight = object.data.jumpId
            for index = 0, #default - 1 do
                if default[index] == ownFlight then return default end
            end
            return { [0] = ownFlight }
        end
    end
    return default
end

-- Returns a flight whose end is free. Each hero begins the search with a different flight, so that heroes who fly at
-- the same time don't land at the same position.
local function chooseFlight(hero, flights)
    entities.updateAllPositions()
    for attempt = 0, #flights - 1 do
        local flight = flights[(hero.id + attempt) % #flights]
        local parts = tables.row("jump_path", flight).paths
        local landing = parts[parts.Count - 1].downPos
        if spacing.isFree(hero, { x = landing[0], z = landing[2] }) then return flight end
    end
    return flights[0]
end

local function showWind(kite) effects.play(WIND_EFFECT, kite.x, kite.y, kite.z) end

-- Lets the hero take hold of a kite. Returns false if the entity isn't one.
function kites.tryTake(entity)
    if not kites.isKite(entity) then return false end
    local passenger
    local flights = getFlights(entity)
    actions.start({
        allowedStates = actions.STANDING,
        -- This may be called several times. After the first one there is no passenger any more.
        try = function(hero)
            passenger = passenger or entities.findPassenger(hero)
            riding.dismount(hero)
            wrapper.RoleJump(hero.id, chooseFlight(hero, flights))
        end,
        hasStarted = function(hero) return hero.state == entities.JUMPING end,
        onStarted = function()
            showWind(entity)
            sounds.play("blessing")
            if passenger then messages.add(texts.kitePassengerStays:format(passenger.name)) end
        end,
    })
    return true
end

-- Shows the small kite in the hand of a flying hero. This effect is never left out, even if the graphics are reduced.
local function showHandKite(entity)
    local effect = HAND_KITE_EFFECTS[entity.calling]
    if not effect then return end
    routines.start(function()
        -- The effect ends together with the motion, which only begins in this frame.
        routines.wait()
        if entity.state == entities.JUMPING then effects.playOn(entity.id, effect) end
    end)
end

-- Returns the entity that has just begun to fly, or nil if the client reports something else.
local function findNewFlier(record) return record.state == entities.JUMPING and entities.all[record.id] or nil end

data.listen(data.HERO, function(record)
    local hero = findNewFlier(record)
    if hero then showHandKite(hero) end
end)
data.listen(data.ENTITY, function(record)
    local player = findNewFlier(record)
    if not player then return end
    showHandKite(player)
    if riding.wasRecentDriver(player) then hint.showImportant(texts.driverFlew:format(player.name)) end
    for _, entity in pairs(entities.all) do
        if kites.isKite(entity) and entities.getDistance(player, entity) < PLAYER_DISTANCE then showWind(entity) end
    end
end)

return kites
