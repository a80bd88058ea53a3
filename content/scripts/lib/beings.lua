-- Everybody in the scene, by id: name, kind, place (x, y, z), and what the client tells of him, such as hp, hpMax and level.
local data = require("data")
local events = require("events")
local routines = require("routines")
local tables = require("tables")
local texts = require("texts")

-- By the client's numbers: who somebody is ("kind"), and what he does ("state").
local beings = {
    PLAYER = 1, MONSTER = 2, DOODAD = 4, DROP = 5, HERO = 6, NPC = 8, PLANT = 9, PET = 12, DEPUTY = 13, LOOT = 20,
    STANDS = 1, RUNS = 2, STRIKES = 3, STAGGERS = 4, SWAYS = 5, FLOATS = 6, FLIES = 7, LIES = 8, GETS_UP = 9, DIES = 10,
    STUNNED = 11, FROZEN = 12, ROLLS = 13, APPEARS = 14, SHOWS = 15, BENDS = 17, SITS = 18, GESTURES = 19, SOARS = 20,
    -- From this number on the client has made them, and not the server.
    OURS = 2147483648,
    all = {},
}

-- The player's own; nil until he stands in the scene.
function beings.hero() return beings.all[beings.heroId] end

-- Defeated: he lies there, or walks as a shade until he gets up.
function beings.isFallen(being) return being.isDead == true or being.isSoul == 1 end

-- He sits behind another rider.
function beings.isGuest(being) return (being.driverId or 0) ~= 0 and being.driverId ~= being.id end

-- Metres by which a horse lifts whoever sits on it; 0 for all others.
function beings.lift(being) return ((being.rideId or 0) ~= 0 or beings.isGuest(being)) and 0.8 or 0 end

-- Who sits behind somebody; nil for nobody.
function beings.guestOf(being)
    for _, other in pairs(being.driverId == being.id and beings.all or {}) do
        if other ~= being and other.driverId == being.id then return other end
    end
end

-- What somebody is called, and who sits behind him.
function beings.nameOf(being)
    local guest = beings.guestOf(being)
    return guest and texts.both:format(being.name, guest.name) or being.name
end

-- The client tells nothing of the ways of those who are out of view. Where they are by now, it says when it is asked.
function beings.locate(being)
    local isThere, x, y, z = Kestrun.KxLuaWrapper.Locate(being.id)
    if isThere then being.x, being.y, being.z = x, y, z end
end

function beings.locateAll()
    for _, being in pairs(beings.all) do beings.locate(being) end
end

function beings.distance(a, b)
    return math.sqrt((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2)
end

-- How many degrees "b" stands beside a direction in which one looks from "a": to the right, or less than 0 to the left.
function beings.beside(a, b, yaw)
    return (math.deg(math.atan(b.x - a.x, b.z - a.z)) - yaw + 180) % 360 - 180
end

-- Where one stands who comes from "a" and stops so many metres before "b".
function beings.before(a, b, distance)
    local part = math.min(1, distance / math.max(beings.distance(a, b), 0.01))
    return { x = b.x + (a.x - b.x) * part, y = b.y, z = b.z + (a.z - b.z) * part }
end

-- Where "a" goes first, so that its way to a place leads by "other" and not through him. From there the rest of it does so, too.
-- Where he stands there himself, it ends before him.
function beings.past(a, other, room, place)
    if beings.distance(other, place) < room then return beings.before(a, other, room) end
    local wayX, wayZ, toX, toZ = place.x - a.x, place.z - a.z, other.x - a.x, other.z - a.z
    local part = (toX * wayX + toZ * wayZ) / math.max(wayX ^ 2 + wayZ ^ 2, 0.01)
    local sideX, sideZ = wayX * math.min(part, 1) - toX, wayZ * math.min(part, 1) - toZ
    local away = math.sqrt(sideX ^ 2 + sideZ ^ 2)
    if part <= 0 or away >= room then return place end
    if away < 0.01 then
        sideX, sideZ = wayZ, -wayX
        away = math.max(math.sqrt(wayX ^ 2 + wayZ ^ 2), 0.01)
    end
    local far = 1.2 * room / away
    return { x = other.x + sideX * far, y = other.y, z = other.z + sideZ * far }
end

-- Monsters of this type guard a place. They are huge, and stand by themselves in the window.
local GUARDIAN = 3

function beings.isGuardian(being) return being.guards end

-- How far from somebody's middle others stand, in metres, besides what their blows reach.
function beings.girth(being) return beings.isGuardian(being) and 0.6 or 0 end

-- What hung above one with this number goes before anybody else hears of it, and hangs up something new.
events.listen(events.BEING_CAME, function(id)
    Kestrun.KxLuaWrapper.DestroyEntityHudMeshes(id)
    local told = Kestrun.KxLuaWrapper.GetThumbData(id)
    local being = beings.all[id] or {}
    local isPlayer = told.etype == beings.HERO or told.etype == beings.PLAYER
    being.id, being.kind, being.name = id, told.etype, texts.short(isPlayer and told.name or texts.called(told.name) or "")
    being.x, being.y, being.z = told.posX, told.posY, told.posZ
    being.row, being.speed, being.home = told.cfgId, told.speed, told.distId
    being.model, being.calling, being.level = told.modelId, told.profession, told.level
    being.hpMax, being.owner, being.state = being.hpMax or told.hpMax, told.belongID, told.state
    being.guards = told.etype == beings.MONSTER and tables.row("monster", told.cfgId).monsterType == GUARDIAN
    beings.all[id] = being
    if told.etype == beings.HERO then
        beings.heroId = id
        -- The client calls everybody who plays alone a wanderer.
        if not Kestrun.GlobalConstant.IS_NETWORK then being.name = Kestrun.KxLuaHelper.GetConnectParam().rolename end
    end
end)

events.listen(events.BEING_WENT, function(id)
    Kestrun.KxLuaWrapper.DestroyEntityHudMeshes(id)
    beings.all[id] = nil
    if id == beings.heroId then events.raise(events.PARTED) end
end)

events.listen(events.SCENE_CHANGE, function()
    for id in pairs(beings.all) do beings.all[id] = nil end
    beings.heroId = nil
    events.raise(events.PARTED)
end)

-- In the next frame: who has just come has no life for a moment.
local function tellOfFall(being)
    routines.start(function()
        routines.wait()
        if beings.all[being.id] == being and being.isDead then events.raise(events.FALL, being.id) end
    end)
end

local function take(record)
    local being = beings.all[record.id]
    if not being then return end
    local wasDead, wasFallen = being.isDead, beings.isFallen(being)
    for name, value in pairs(record) do being[name] = value end
    -- Who came in another shape has his own again.
    being.model = record.modelId or being.model
    if record.hp then being.isDead = record.hp <= 0 end
    if being.isDead and not wasDead then tellOfFall(being) end
    if wasFallen and not beings.isFallen(being) then events.raise(events.RISE, being.id) end
end

data.listen(data.HERO, take)
data.listen(data.ENTITY, take)
data.listen(data.POSITION, function(record)
    local being = beings.all[record.id]
    if being then being.x, being.y, being.z = record["1"], record["2"], record["3"] end
end)

return beings
