-- What a player who plays alone finds: beasts leave it behind, or it grows. The server has the same rules for all others.
local entities = require("entities")
local ground = require("ground")
local outfits = require("outfits")
local place = require("place")
local routines = require("routines")
local server = require("server")
local tables = require("tables")
local theft = require("offline.theft")
local wardrobe = require("offline.wardrobe")

local wrapper = Kestrun.KxLuaWrapper
local GRASP = tables.parameter("graspTime")
-- Seconds until something is gone that nobody wants, and for how many of them one sees that it will be.
local LASTS, BLINKS = tables.parameter("dropLasts"), tables.parameter("dropBlinks")
-- Seconds until what a thief had is with the hero.
local RETURNS = tables.parameter("thingReturns")
local GONE = 310
-- Metres from a guardian's middle to what it leaves.
local BEFORE = tables.parameter("guardianLeaves")

local things = {}
-- What a guardian who has fallen has for the hero, until that lies there; and the id of what he bends down for.
local won, taken

-- The first of a beast's things that the hero can wear, never has, and needn't only fetch; or else the last.
local function choose(beast)
    local all = tables.row("monster", beast.row).drops
    for at = 0, all and #all - 1 or -1 do
        if wardrobe.isNew(all[at]) and not theft.has(all[at]) then return all[at] end
    end
    return all and all[#all - 1]
end

-- A step away from where the beast fell. What the hero can wear waits for him there; all else passes.
local function drop(beast, thing)
    local angle = math.random() * 2 * math.pi
    local x, z = beast.x + math.sin(angle), beast.z + math.cos(angle)
    local id = wrapper.CreateEntity(entities.DROP, thing, x, ground.getHeight(x, beast.y, z) or beast.y, z)
    if wardrobe.keep(thing) then return end
    routines.start(function()
        routines.wait(LASTS - BLINKS)
        server.raise("Passes", { eid = id })
        routines.wait(BLINKS)
        while taken == id do routines.wait() end
        wrapper.RemoveEntity(id)
    end)
end

-- A guardian has fallen: what it has for the hero is his, whether he sees it lie there or not.
function things.win(guardian)
    won = choose(guardian)
    if won then wardrobe.keep(won) end
end

-- He has seen how it fell. That lies between its stones and the way in now.
function things.leave(guardian)
    local entry = Kestrun.ConfigHelper.GetMap(place.id).spawnPos[0]
    if won then drop(entities.getPointBefore({ x = entry[0], z = entry[2] }, guardian, BEFORE), won) end
    won = nil
end

local function give(item)
    if outfits.canWear(item) then wardrobe.putOn(item) end
    server.raise("Got", { itemId = item })
end

-- What a beast has. What it has stolen flies back to the hero; if he has fallen meanwhile, he finds it here.
function things.scatter(beast)
    local thing, own = choose(beast), entities.getHero()
    if thing and not theft.try(beast, thing) then drop(beast, thing) end
    local stolen = theft.giveBack(beast)
    if not stolen then return end
    wardrobe.keep(stolen)
    routines.start(function()
        routines.wait(RETURNS)
        if entities.getHero() ~= own then return end
        if entities.isDefeated(own) then drop(beast, stolen) else give(stolen) end
    end)
end

server.handle("take", function(request)
    local thing = entities.all[request.eid]
    if not thing then return { retcode = GONE } end
    taken = thing.id
    routines.start(function()
        routines.wait(GRASP)
        taken = nil
        if entities.all[thing.id] ~= thing or not entities.getHero() or entities.isDefeated(entities.getHero()) then return end
        wrapper.RemoveEntity(thing.id)
        give(thing.kind == entities.PLANT and tables.row("plant", thing.row).crop or thing.row)
    end)
    return { retcode = 0 }
end)

return things
