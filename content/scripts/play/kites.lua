-- Kites on their lines: whoever takes hold of one is lifted up to the ridge.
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
-- What lifts somebody, by the numbers of "doodad".
local JUMP = 6
-- The wind that lifts all around, and by his calling the small kite in the free hand of who flies.
local UPDRAFT, HELD = 15, { 17, 18 }
-- Metres from which one takes hold of it, and from which a friend has done so, who may be a step ahead.
local NEAR, AROUND = 2, 4

local kites = {}

-- Whether somebody is one.
function kites.isKite(entity) return entity.kind == entities.DOODAD and tables.row("doodad", entity.row).doodadType == JUMP end

-- Whether the hero sees one from up there, to where it would lift him.
function kites.isBelowHero(thing) return kites.isKite(thing) and paths.isAbove(entities.getHero(), thing) end

-- Where somebody goes first who wants to get to a place: to a kite, if that lifts him there sooner than he would walk.
function kites.findWaypoint(own, goal)
    local found, least = goal, nil
    for _, entity in pairs(entities.all) do
        if kites.isKite(entity) and paths.isAbove(goal, entity) then
            local last, long = paths.measure(own, entity)
            long = long + entities.getDistance(entity, goal)
            least = least or select(2, paths.measure(own, goal))
            if long < least and paths.isWithinReach(last, entity, NEAR) then found, least = entity, long end
        end
    end
    return found
end

-- By the place's file, where a kite that leads elsewhere than those of the parameter "kiteWays" has a single one.
local function waysOf(thing)
    local usual = tables.list("kiteWays")
    for _, home in pairs(place.loadInhabitants().doodad) do
        if home.id == thing.home then
            for at = 0, #usual - 1 do
                if usual[at] == home.data.jumpId then return usual end
            end
            return { [0] = home.data.jumpId }
        end
    end
    return usual
end

-- Each of its ways ends at a place of its own. Who takes hold of it lands where there is room; friends who do so at once don't land
-- in one another.
local function findWay(own, all)
    entities.updateAllPositions()
    for try = 0, #all - 1 do
        local way = all[(own.id + try) % #all]
        local last = tables.row("jump_path", way).paths
        local down = last[last.Count - 1].downPos
        if spacing.isFree(own, { x = down[0], z = down[2] }) then return way end
    end
    return all[0]
end

local function blow(thing) effects.play(UPDRAFT, thing.x, thing.y, thing.z) end

-- False when it isn't one. The client tells the server.
function kites.tryTake(thing)
    if not kites.isKite(thing) then return false end
    local guest
    local all = waysOf(thing)
    actions.start({
        from = actions.STANDING,
        try = function(own)
            guest = guest or entities.findPassenger(own)
            riding.dismount(own)
            wrapper.RoleJump(own.id, findWay(own, all))
        end,
        shows = function(own) return own.state == entities.JUMPING end,
        begun = function()
            blow(thing)
            sounds.play("blessing")
            if guest then messages.add(texts.staysBelow:format(guest.name)) end
        end,
    })
    return true
end

-- Nobody flies without one, also where the picture has no room for what only adorns it.
local function hold(entity)
    if not HELD[entity.calling] then return end
    routines.start(function()
        -- It ends with the motion, which only begins.
        routines.wait()
        if entity.state == entities.JUMPING then wrapper.AddEffectToEntity(entity.id, HELD[entity.calling], 0) end
    end)
end

-- Who has just been lifted; nil for all else that the client tells.
local function findFlier(record) return record.state == entities.JUMPING and entities.all[record.id] or nil end

data.listen(data.HERO, function(record)
    local own = findFlier(record)
    if own then hold(own) end
end)
data.listen(data.ENTITY, function(record)
    local friend = findFlier(record)
    if not friend then return end
    hold(friend)
    if riding.wasRecentDriver(friend) then hint.showImportant(texts.flies:format(friend.name)) end
    for _, thing in pairs(entities.all) do
        if kites.isKite(thing) and entities.getDistance(friend, thing) < AROUND then blow(thing) end
    end
end)

return kites
