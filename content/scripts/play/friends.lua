-- Where the player's friends are. The client knows of those who are near; of all others the server tells each second.
local entities = require("entities")
local task = require("play.task")
local events = require("events")
local gates = require("play.gates")
local place = require("place")
local actions = require("play.actions")
local server = require("server")
local texts = require("texts")
local paths = require("paths")

-- Where somebody is who has left the game.
local NOWHERE = 0
-- Places come in hundredths, and life too.
local ONE, WHOLE = 100, 100
-- Seconds without a word after which somebody isn't there any more.
local SILENT = 5

-- Metres from a friend, and before the gate that leads to her, at which who goes there stops, and by which she must have moved for
-- another way to be sought.
local NEAR, BEFORE, MOVED = 2, 4, 1

-- By their ids: "name", the "place" where each is, where there (x, y, z), and the part of her "life" that she has left.
local friends = { all = {} }
-- To which friend the hero is on his way, where she was (x, z), and the "place" to which he walks.
local way

server.listen("Roams", function(told)
    local friend = friends.all[told.eid] or { id = told.eid, name = texts.short(told.name) }
    friends.all[told.eid] = friend
    friend.place, friend.heard, friend.life = told.place, Engine.Time.RealNow, (told.life or WHOLE) / WHOLE
    friend.x, friend.y, friend.z = told.pos.x / ONE, told.pos.y / ONE, told.pos.z / ONE
end)

server.listen("Went", function(told)
    if told.place ~= NOWHERE then return end
    local name = texts.short(told.name)
    for id, friend in pairs(friends.all) do
        if friend.name == name then friends.all[id] = nil end
    end
end)

local function follow()
    local to = way and task.getPosition() == way.place and friends.findMeetingPoint(way.friend)
    if not to then
        way = nil
    elseif entities.getDistance(way, to) > MOVED then
        friends.goTo(way.friend)
    end
end

-- Each frame.
function friends.step()
    for id, friend in pairs(friends.all) do
        if Engine.Time.RealNow > friend.heard + SILENT then friends.all[id] = nil end
    end
    follow()
end

-- Where the player meets a friend: himself, where he was last, or the gate that leads to where he is. Nil where none does, and
-- where everybody is by himself.
function friends.findMeetingPoint(friend)
    if place.isSinglePlayer then return nil end
    local entity = entities.all[friend.id]
    -- Who sits behind a rider is where that one is.
    if entity and entities.isPassenger(entity) then entity = entities.all[entity.driverId] or entity end
    if entity then
        entities.updatePosition(entity)
        return entity
    end
    if friend.place == place.id then return friend end
    for _, gate in ipairs(gates.getOpen()) do
        if gate.way.sceneId == friend.place then return gate end
    end
end

-- The hero sets out for her, as far as he can walk, and follows her. A shade has nothing to do there, but can wait beside her.
function friends.goTo(friend)
    local own, to = entities.getHero(), friends.findMeetingPoint(friend)
    if not own or not to then return end
    if to.kind and not entities.isDefeated(own) and paths.isReachable(own, to, NEAR) then return task.approach(to) end
    local stop = entities.getPointBefore(own, to, to.way and BEFORE or NEAR)
    if not way and entities.getDistance(own, stop) < MOVED then
        -- He is as near as he can be. Before a gate he reads why she isn't.
        local why = to.way and texts.leaves[friend.place]
        return actions.refuse(why and why:format(friend.name) or nil)
    end
    way = { friend = friend, x = to.x, z = to.z, place = task.walkTo(stop.x, stop.y, stop.z) }
end

events.listen(events.ROLE_WINDOW, function() friends.all = {} end)

return friends
