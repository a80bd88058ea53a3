-- What a player who plays alone finds: beasts leave it behind, or it grows. The server has the same rules for all others.
local beings = require("beings")
local ground = require("ground")
local looks = require("looks")
local place = require("place")
local routines = require("routines")
local server = require("server")
local tables = require("tables")
local theft = require("alone.theft")
local wardrobe = require("alone.wardrobe")

local wrapper = Kestrun.KxLuaWrapper
local LASTS, GRASP = tables.parameter("dropLasts"), tables.parameter("graspTime")
-- Seconds until what a thief had is with the hero.
local RETURNS = tables.parameter("thingReturns")
local GONE = 310
-- Metres from a guardian's middle to what it leaves.
local BEFORE = tables.parameter("guardianLeaves")

local things = {}

-- One lies there already, or a thief has it.
local function waits(thing)
    for _, being in pairs(beings.all) do
        if being.kind == beings.DROP and being.row == thing then return true end
    end
    return theft.has(thing)
end

-- The first of a beast's things that the hero can wear, never has, and needn't only fetch; or else the last.
local function choose(beast)
    local all = tables.row("monster", beast.row).drops
    for place = 0, all and #all - 1 or -1 do
        if wardrobe.isNew(all[place]) and not waits(all[place]) then return all[place] end
    end
    return all and all[#all - 1]
end

-- A step away from where the beast fell. It lies there until the hero takes it, or for a while.
local function drop(beast, thing)
    local angle = math.random() * 2 * math.pi
    local x, z = beast.x + math.sin(angle), beast.z + math.cos(angle)
    local id = wrapper.CreateEntity(beings.DROP, thing, x, ground.height(x, beast.y, z) or beast.y, z)
    routines.start(function()
        routines.wait(LASTS)
        wrapper.RemoveEntity(id)
    end)
end

-- What lies between a guardian's stones and the way in.
function things.leave(guardian)
    local thing, entry = choose(guardian), Kestrun.ConfigHelper.GetMap(place.id).spawnPos[0]
    if thing then drop(beings.before({ x = entry[0], z = entry[2] }, guardian, BEFORE), thing) end
end

local function give(item)
    if looks.fits(item) then wardrobe.putOn(item) end
    server.tell("Got", { itemId = item })
end

-- What a beast has. What it has stolen flies back to the hero; if he has fallen meanwhile, he finds it here.
function things.scatter(beast)
    local thing, own = choose(beast), beings.hero()
    if thing and not theft.try(beast, thing) then drop(beast, thing) end
    for _, stolen in ipairs(theft.giveBack(beast)) do
        routines.start(function()
            routines.wait(RETURNS)
            if beings.hero() ~= own then return end
            if beings.isFallen(own) then drop(beast, stolen) else give(stolen) end
        end)
    end
end

server.answer("take", function(request)
    local thing = beings.all[request.eid]
    if not thing then return { retcode = GONE } end
    routines.start(function()
        routines.wait(GRASP)
        if beings.all[thing.id] ~= thing or not beings.hero() or beings.isFallen(beings.hero()) then return end
        wrapper.RemoveEntity(thing.id)
        give(thing.kind == beings.PLANT and tables.row("plant", thing.row).crop or thing.row)
    end)
    return { retcode = 0 }
end)

return things
