-- Lets some monsters steal in single-player mode, by the same rules as the server. When a monster leaves an item behind, the nearest
-- thief can take it. This happens to one of several items. The hero gets the item back by defeating the thief, even if it has been in
-- another place meanwhile.
local entities = require("entities")
local events = require("events")
local server = require("server")
local tables = require("tables")
local wardrobe = require("offline.wardrobe")

-- Items are counted. The first one with the number FIRST_STOLEN is stolen, and then every one that is PERIOD items later. If the period is
-- 0, only the first one is stolen. If the first number is 0, none is.
local FIRST_STOLEN, PERIOD = tables.parameter("thiefTakes"), tables.parameter("thiefPeriod")
-- The first thief gets this item instead, which the hero can wear.
local PREFERRED_ITEM = math.tointeger(tables.parameter("thiefPrefers"))
-- A stolen item starts to fly this many metres above the ground.
local FLIGHT_HEIGHT = 0.5
-- Messages contain positions in centimetres.
local CENTIMETRES = 100

local theft = {}
-- The "item" that each thief has and the thief's ID, by its spawn point.
local loot = {}
-- How many items monsters have left behind for this hero.
local itemCount = 0

local function isThief(monster) return tables.row("monster", monster.row).steals end

-- Monsters of test cases have no spawn point, so their ID is used instead.
local function getSpawnKey(monster) return monster.spawnId ~= 0 and monster.spawnId or monster.id end

-- Returns the nearest thief that has nothing yet, or nil.
local function findThief(victim)
    local nearest
    for _, entity in pairs(entities.all) do
        local canSteal = entity.kind == entities.MONSTER and isThief(entity) and not entity.isDead and not loot[getSpawnKey(entity)]
        if canSteal and (not nearest or entities.getDistance(victim, entity) < entities.getDistance(victim, nearest)) then
            nearest = entity
        end
    end
    return nearest
end

-- Lets an item fly from one entity to another.
local function raiseFlight(event, item, from, to)
    local start = { x = from.x * CENTIMETRES, y = (from.y + FLIGHT_HEIGHT) * CENTIMETRES, z = from.z * CENTIMETRES }
    server.raise(event, { eid = to.id, itemId = item, pos = start, thief = from.id })
end

-- Returns whether the item with a number is stolen.
local function isStolenNumber(number)
    if FIRST_STOLEN <= 0 then return false end
    if PERIOD <= 0 then return number == FIRST_STOLEN end
    return number % PERIOD == FIRST_STOLEN
end

-- Called when a monster leaves an item behind. Returns false if nobody steals it.
function theft.trySteal(victim, item)
    if isThief(victim) then return false end
    itemCount = itemCount + 1
    local thief = isStolenNumber(itemCount) and findThief(victim)
    if not thief then return false end
    if wardrobe.isNew(PREFERRED_ITEM) and not theft.isStolen(PREFERRED_ITEM) then item = PREFERRED_ITEM end
    loot[getSpawnKey(thief)] = { item = item, thiefId = thief.id }
    raiseFlight("Stolen", item, victim, thief)
    return true
end

-- Called when a monster is defeated. Returns the item that it has stolen, which flies back to the hero, or nil.
function theft.giveBack(thief)
    local stolen = loot[getSpawnKey(thief)]
    if not stolen then return nil end
    loot[getSpawnKey(thief)] = nil
    raiseFlight("WonBack", stolen.item, thief, entities.getHero())
    return stolen.item
end

function theft.isStolen(item)
    for _, stolen in pairs(loot) do
        if stolen.item == item then return true end
    end
    return false
end

-- When the hero returns to a place, the thieves there have new IDs.
events.listen(events.ENTITY_ADDED, function(id)
    local thief = entities.all[id]
    local stolen = thief.kind == entities.MONSTER and isThief(thief) and loot[getSpawnKey(thief)]
    if not stolen or stolen.thiefId == id then return end
    stolen.thiefId = id
    server.raise("Stolen", { eid = id, itemId = stolen.item })
end)

-- The player may select another hero now.
events.listen(events.ROLE_WINDOW, function() loot, itemCount = {}, 0 end)

return theft
