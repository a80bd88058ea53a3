-- Gives the hero items in single-player mode, by the same rules as the server: what monsters leave behind, and what grows.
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
-- Seconds that the hero needs to take an item.
local TAKE_TIME = tables.parameter("graspTime")
-- Seconds until an item disappears if the hero doesn't take it. For the last of these seconds it blinks.
local LIFETIME, BLINK_TIME = tables.parameter("dropLasts"), tables.parameter("dropBlinks")
-- Seconds until a stolen item has flown back to the hero.
local RETURN_TIME = tables.parameter("thingReturns")
-- Metres from the middle of a guardian to the item that it leaves behind.
local TROPHY_DISTANCE = tables.parameter("guardianLeaves")
-- The error code if an item isn't there any more.
local GONE = 310

local drops = {}
-- The item of a defeated guardian, until it lies on the ground.
local trophy
-- The ID of the item that the hero is taking.
local takenId

-- Returns the item that a monster leaves behind, or nil. This is the first one that is new for the hero, or else the last one in the list.
local function chooseItem(monster)
    local items = tables.row("monster", monster.row).drops
    if not items then return nil end
    for index = 0, #items - 1 do
        if wardrobe.isNew(items[index]) and not theft.isStolen(items[index]) then return items[index] end
    end
    return items[#items - 1]
end

-- Puts an item on the ground near a position, such as that of a defeated monster. An item that belongs to the hero stays there. Others
-- disappear after some time.
local function dropItem(position, item)
    local angle = math.random() * 2 * math.pi
    local x, z = position.x + math.sin(angle), position.z + math.cos(angle)
    local id = wrapper.CreateEntity(entities.DROP, item, x, ground.getHeight(x, position.y, z) or position.y, z)
    local belongsToHero = wardrobe.reserve(item)
    if belongsToHero then return end
    routines.start(function()
        routines.wait(LIFETIME - BLINK_TIME)
        server.raise("Passes", { eid = id })
        routines.wait(BLINK_TIME)
        while takenId == id do routines.wait() end
        wrapper.RemoveEntity(id)
    end)
end

-- Called when the hero has defeated a guardian. The guardian's item belongs to the hero from now on, even if the hero leaves without it.
function drops.winTrophy(guardian)
    trophy = chooseItem(guardian)
    if trophy then wardrobe.reserve(trophy) end
end

-- Called when the player has seen how the guardian collapsed. Puts the item between the guardian and the entrance.
function drops.dropTrophy(guardian)
    local entrance = Kestrun.ConfigHelper.GetMap(place.id).spawnPos[0]
    if trophy then
        local position = entities.getPointBefore({ x = entrance[0], z = entrance[2] }, guardian, TROPHY_DISTANCE)
        dropItem(position, trophy)
    end
    trophy = nil
end

local function give(item)
    if outfits.canWear(item) then wardrobe.putOn(item) end
    server.raise("Got", { itemId = item })
end

-- Called when a monster is defeated. Leaves its item behind, except if a thief takes it. An item that the monster has stolen flies back
-- to the hero. If the hero is defeated meanwhile, that item lies here.
function drops.dropItems(monster)
    local item, hero = chooseItem(monster), entities.getHero()
    if item then
        local isStolen = theft.trySteal(monster, item)
        if not isStolen then dropItem(monster, item) end
    end
    local returned = theft.giveBack(monster)
    if not returned then return end
    wardrobe.reserve(returned)
    routines.start(function()
        routines.wait(RETURN_TIME)
        if entities.getHero() ~= hero then return end
        if entities.isDefeated(hero) then dropItem(monster, returned) else give(returned) end
    end)
end

server.handle("take", function(request)
    local thing = entities.all[request.eid]
    if not thing then return { retcode = GONE } end
    takenId = thing.id
    routines.start(function()
        routines.wait(TAKE_TIME)
        takenId = nil
        local hero = entities.getHero()
        if entities.all[thing.id] ~= thing or not hero or entities.isDefeated(hero) then return end
        wrapper.RemoveEntity(thing.id)
        give(thing.kind == entities.PLANT and tables.row("plant", thing.row).crop or thing.row)
    end)
    return { retcode = 0 }
end)

return drops
