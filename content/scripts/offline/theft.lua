-- Some beasts are thieves, also where one plays alone: the nearest one that has nothing yet takes the third thing that beasts
-- leave behind, and one of twelve from then on. The first time it is something that one wears from then on. It flies back to who
-- strikes the thief down, also when he has been elsewhere.
local entities = require("entities")
local events = require("events")
local server = require("server")
local tables = require("tables")
local wardrobe = require("offline.wardrobe")

-- 0 where nothing is ever stolen, and from one to the next; 0 for once.
local FIRST, PERIOD = tables.parameter("thiefTakes"), tables.parameter("thiefPeriod")
-- What the first one takes.
local PREFERRED = math.tointeger(tables.parameter("thiefPrefers"))
-- Metres above the ground from which a thing flies.
local HIGH = 0.5

local theft = {}
-- The "thing" that each thief has, by their homes, with his id; and how many things beasts have left for this hero.
local loot, finds = {}, 0

local function steals(beast) return tables.row("monster", beast.row).steals end

-- Those of test cases have no home.
local function homeOf(beast) return beast.home ~= 0 and beast.home or beast.id end

local function nearest(victim)
    local found
    for _, entity in pairs(entities.all) do
        if entity.kind == entities.MONSTER and steals(entity) and not entity.isDead and not loot[homeOf(entity)] and
            (not found or entities.getDistance(victim, entity) < entities.getDistance(victim, found)) then found = entity end
    end
    return found
end

local function tellOfFlight(event, thing, from, to)
    local place = { x = from.x * 100, y = (from.y + HIGH) * 100, z = from.z * 100 }
    server.raise(event, { eid = to.id, itemId = thing, pos = place, thief = from.id })
end

local function isStolen(find) return FIRST > 0 and (PERIOD > 0 and find % PERIOD or find) == FIRST end

-- False when it lies where it fell.
function theft.try(victim, thing)
    if steals(victim) then return false end
    finds = finds + 1
    local thief = isStolen(finds) and nearest(victim)
    if not thief then return false end
    if wardrobe.isNew(PREFERRED) and not theft.has(PREFERRED) then thing = PREFERRED end
    loot[homeOf(thief)] = { thing = thing, thief = thief.id }
    tellOfFlight("Stolen", thing, victim, thief)
    return true
end

-- What a thief had is on its way to the hero; nil for nothing.
function theft.giveBack(thief)
    local had = loot[homeOf(thief)]
    if not had then return nil end
    loot[homeOf(thief)] = nil
    tellOfFlight("WonBack", had.thing, thief, entities.getHero())
    return had.thing
end

function theft.has(thing)
    for _, had in pairs(loot) do
        if had.thing == thing then return true end
    end
    return false
end

-- He comes back, and finds his thieves again.
events.listen(events.ENTITY_ADDED, function(id)
    local thief = entities.all[id]
    local had = thief.kind == entities.MONSTER and steals(thief) and loot[homeOf(thief)]
    if not had or had.thief == id then return end
    had.thief = id
    server.raise("Stolen", { eid = id, itemId = had.thing })
end)
-- Another one may play now.
events.listen(events.ROLE_WINDOW, function() loot, finds = {}, 0 end)

return theft
