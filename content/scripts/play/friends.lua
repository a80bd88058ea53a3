-- Where the player's friends are, and how the hero gets there. The client knows the position of friends nearby. The
-- server sends those of all others once per second.
local entities = require("entities")
local task = require("play.task")
local events = require("events")
local gates = require("play.gates")
local place = require("place")
local actions = require("play.actions")
local helping = require("play.helping")
local server = require("server")
local texts = require("texts")
local paths = require("paths")

-- The server sends positions in hundredths of a metre, and health in percent.
local POSITION_SCALE, FULL_HEALTH = 100, 100
-- Seconds without an event after which a friend is removed.
local TIMEOUT = 5

-- Metres from a friend, and from the gate that leads to a friend, at which the hero stops.
local FRIEND_DISTANCE, GATE_DISTANCE = 2, 4
-- Metres that a friend must move before the hero looks for a new path.
local MIN_MOVEMENT = 1

-- "all" has the friends by their IDs. Each one has "id", "name", "place", the position in that place (x, y, z), and
-- "life", the part of the health that is left.
local friends = { all = {} }
-- The hero's current walk to a friend, or nil: the "friend", where the friend was (x, z), whether the hero could help the
-- friend up then ("isToHelp"), and the "position" to which the hero walks.
local walk

server.listen("Roams", function(event)
    local friend = friends.all[event.eid] or { id = event.eid, name = texts.short(event.name) }
    friends.all[event.eid] = friend
    friend.place, friend.updateTime = event.place, Engine.Time.RealNow
    friend.life = (event.life or FULL_HEALTH) / FULL_HEALTH
    friend.x, friend.y, friend.z = event.pos.x / POSITION_SCALE, event.pos.y / POSITION_SCALE, event.pos.z / POSITION_SCALE
end)

server.listen("Went", function(event)
    if event.place ~= place.NONE then return end
    local name = texts.short(event.name)
    for id, friend in pairs(friends.all) do
        if friend.name == name then friends.all[id] = nil end
    end
end)

-- Changes the hero's path if the friend has moved, or if the hero can help the friend up now, but couldn't before: the
-- friend has only been defeated now, or the client didn't know the defeated friend yet.
local function updateWalk()
    local isWalking = walk and task.getPosition() == walk.position
    local goal = isWalking and friends.findMeetingPoint(walk.friend)
    if not goal then
        walk = nil
        return
    end

    local canHelpNow = helping.isNeeded(goal) and not walk.isToHelp
    if canHelpNow or entities.getDistance(walk, goal) > MIN_MOVEMENT then friends.goTo(walk.friend) end
end

-- Runs in each frame.
function friends.step()
    for id, friend in pairs(friends.all) do
        if Engine.Time.RealNow > friend.updateTime + TIMEOUT then friends.all[id] = nil end
    end
    updateWalk()
end

-- Returns where the hero can meet a friend: the friend's entity, the friend's last known position, or the gate to the
-- place where the friend is. Returns nil if no gate leads there, and in single-player places.
function friends.findMeetingPoint(friend)
    if place.isSinglePlayer then return nil end

    local entity = entities.all[friend.id]
    if entity and entities.isPassenger(entity) then entity = entities.all[entity.driverId] or entity end
    if entity then
        entities.updatePosition(entity)
        return entity
    end

    if friend.place == place.id then return friend end
    for _, gate in ipairs(gates.getOpen()) do
        if gate.destination.sceneId == friend.place then return gate end
    end
    return nil
end

-- Returns whether the hero can walk to a friend's entity. Only for a defeated friend it takes a long path around a cliff.
local function isReachable(hero, entity)
    if not helping.isNeeded(entity) then return paths.isReachable(hero, entity, FRIEND_DISTANCE) end
    return paths.hasPath(hero, entity, FRIEND_DISTANCE)
end

-- Sends the hero to a friend, as far as the hero can walk, and lets it follow the friend. The hero helps a defeated friend
-- up. If the hero itself is defeated, it can only walk there and wait.
function friends.goTo(friend)
    local hero, goal = entities.getHero(), friends.findMeetingPoint(friend)
    if not hero or not goal then return end

    local isEntity, isGate = goal.kind ~= nil, goal.destination ~= nil
    if isEntity and not entities.isDefeated(hero) and isReachable(hero, goal) then
        task.approach(goal)
        return
    end

    local stop = entities.getPointBefore(hero, goal, isGate and GATE_DISTANCE or FRIEND_DISTANCE)
    if not walk and entities.getDistance(hero, stop) < MIN_MOVEMENT then
        -- The hero can't come nearer. In front of a gate, the player reads where the friend is. The texts are the same as for
        -- passengers whose driver has gone there.
        local reason = isGate and texts.driverLeft[friend.place]
        actions.refuse(reason and reason:format(friend.name) or nil)
        return
    end
    walk = {
        friend = friend, x = goal.x, z = goal.z, isToHelp = helping.isNeeded(goal),
        position = task.walkTo(stop.x, stop.y, stop.z),
    }
end

events.listen(events.ROLE_WINDOW, function() friends.all = {} end)

return friends
