-- The camera follows the hero softly. The player turns it by dragging, and brings it nearer with the wheel.
local entities = require("entities")
local data = require("data")
local events = require("events")
local deeds = require("play.hero")
local guardian = require("camera.guardian")
local placement = require("camera.placement")
local sideView = require("camera.sideView")
local place = require("place")
local actions = require("play.actions")
local riding = require("play.riding")
local visibility = require("visibility")
local tables = require("tables")
local talk = require("camera.talk")

-- Where nothing else is going on.
local NEAREST = 2.5 -- metres from the hero to which the player may bring it
local USUAL = 7.8 -- metres from the hero at first
local NEAR_AIM = 1.4 -- metres above the hero's feet where it looks from near: at his face
local FAR_AIM = 2.9 -- the same from afar: over him at the land
local LOWEST = -8 -- degrees that the player lets it look down at least
local STEEPEST = 65 -- and at most

-- What the player does with it.
local TURN = 0.25 -- degrees for each pixel
local ZOOM = 0.12 -- part of the distance for each notch of the wheel

-- How quickly it follows: a second divided by this later, a third of the way is left.
local WALK = 9 -- the hero on the ground
local CLIMB = 5 -- up and down
local BACK = 1.2 -- "room", where it had come nearer for a tree and goes back
local SPEEDS = {
    yaw = 20,
    pitch = 20,
    distance = 6,
    room = 10,
    over = 4,
    nudge = 12,
    meeting = 4,
    aside = 4,
    beside = 3,
    riding = 3,
    lying = 3,
    fighting = 2,
    away = 1.5,
    farther = 2,
}
local NEARER = 0.4 -- metres that whoever rolls or rides towards it comes nearer at most, or he would leave the picture
local LEAP = 6 -- metres from one frame to the next that nobody has walked

-- A blow lets it nod.
local NUDGES = { 0.5, 1.2, 2.2 } -- degrees, for each kind of shake that the tables name
local SWING = 70 -- radians a second

local RIDE = {
    farther = 0.25, -- part of the way that it is farther away
    least = 8.5, -- metres from the hero, or his horse would lose its legs
    higher = 0.7, -- metres that he sits higher
}
local LINGERING = 0.5 -- part of the way back from a talk on which it may stay for a while
local LYING = 1.2 -- metres lower from which who lies there is seen, or his head would be below the picture

-- It keeps looking where the player does, whatever the hero is about. Only a foe who guards the place, and one who stays out of the
-- picture, turn it: by as few degrees as they can, until they are in it, and beside the hero at most.
local FOE = {
    pace = 60, -- degrees a second
    patience = 1.5, -- seconds after the player has turned it in which it doesn't
    touch = 1.5, -- metres from the hero within which it doesn't, unless he lies there
    beside = 90, -- degrees beside its view of the hero that he may be
    within = 0.7, -- part of the picture's half width in which he is
    edge = 0.06, -- part of the picture's width and height at its edges where he isn't seen
}
-- Whoever leaves the picture in a fight, as those do who fly in circles, comes back by himself, or the hero turns to him.
local AWAY = {
    farther = 0.4, -- part of the way that it is farther away for him
    after = 3, -- seconds after the fight in which it stays there
    patience = 1.6, -- seconds out of the picture after which it turns to him all the same
    led = 0.8, -- seconds after the player has led the hero by keys in which it doesn't: they would lead elsewhere
}
-- Who sits behind a rider looks where that one rides.
local GUEST = {
    speed = 1.6, -- how quickly it follows, as above
    pace = 75, -- degrees a second at most
    patience = 4, -- seconds after the player has turned it in which it doesn't, nor does it until they ride on
}

-- A view in which nothing else is going on.
local function view(yaw, pitch, distance)
    local values = { yaw = yaw, pitch = pitch, distance = distance, room = 1 }
    for name in pairs(SPEEDS) do values[name] = values[name] or 0 end
    return values
end

local camera = {}
-- What the player wants, what the last frame has shown, and what this one shows. Between two places it shows nothing.
local wanted, before, now = view(0, 0, USUAL), {}, view(0, 0, USUAL)
-- With whom the hero speaks, or spoke last, and who guards the place.
local partner, guard
-- When the player has turned it, and whether he has since he sat down behind a rider.
local turned, looksAround = 0, false
-- Whom he fights, and when that one was last seen; and the same foe once he is lost, until it has turned to him.
local watched, seen, lost = nil, 0, nil
-- When keys have led the hero last.
local led = 0
-- Until when it stays near after a talk.
local lingers = 0
-- How far away from the hero the place lets it be, whatever player and fight want.
local farthest = USUAL
-- How the place's own camera looks, and whether the hero had fallen in the last frame.
local ahead, wasFallen = {}, false
-- Where the hero was in the last frame, and how long ago that is.
local last, seconds = {}, 0
-- A story shows something else than him.
local isFilming = false

local function approach(from, to, speed)
    return to + (from - to) * math.exp(-seconds * speed)
end

-- Whoever moves evenly is followed at an even distance, however long the frames take.
local function follow(from, was, is, speed)
    if seconds <= 0 then return from end
    local lag = (is - was) / (seconds * speed)
    return is - lag + (from - was + lag) * math.exp(-seconds * speed)
end

-- How far a blow lets it nod at this moment.
local function swing() return math.rad(now.nudge) * math.sin(Engine.Time.RealNow * SWING) end

-- Puts it somewhere, and turns it: by so much round, and down.
local function show(x, y, z, turn, tilt)
    turn, tilt = turn / 2, tilt / 2
    Kestrun.KxLuaWrapper.UpdateCamera(x, y, z, true,
        math.cos(turn) * math.sin(tilt), math.sin(turn) * math.cos(tilt),
        -math.sin(turn) * math.sin(tilt), math.cos(turn) * math.cos(tilt))
end

-- How far away it would be, and how much round and down it looks, if it had room.
local function aim()
    local wider = now.fighting * (guardian.WIDER + now.lying * guardian.BEATEN + now.farther)
    local distance = now.distance *
        (1 - now.meeting * talk.CLOSER + now.riding * RIDE.farther + wider + now.away * AWAY.farther)
    local turn = math.rad(now.yaw + now.aside + now.beside)
    local least = now.riding * (1 - now.meeting) * RIDE.least
    return math.min(math.max(distance, least, now.meeting * talk.findDistance(now, partner, turn)), farthest),
        turn, math.rad(math.min(now.pitch + now.fighting * guardian.STEEPER, STEEPEST))
end

-- Where it stands so far away from what it looks at, and how high that is.
local function stand(distance, turn, tilt)
    local part = math.min(1, (distance - NEAREST) / (USUAL - NEAREST))
    local usual = NEAR_AIM + (FAR_AIM - NEAR_AIM) * part + now.riding * RIDE.higher - now.lying * LYING
    local height = now.y + usual + now.meeting * (talk.findHeight(distance) - usual)
    local back = distance * math.cos(tilt)
    local x = now.x - math.sin(turn) * back + (partner.x - now.x) * now.meeting / 2
    local z = now.z - math.cos(turn) * back + (partner.z - now.z) * now.meeting / 2
    return x, height + distance * math.sin(tilt), z, height, back
end

local function put()
    local distance, turn, tilt = aim()
    tilt = math.max(tilt, math.rad(now.over))
    local x, y, z, height, back = stand(distance * now.room, turn, tilt)
    local lowest = placement.getMinHeight(x, y, z)
    if y < lowest then
        -- From higher up it looks at the same place.
        y, tilt = lowest, math.atan(lowest - height, back)
    end
    show(x, y, z, turn, guardian.showHead(now, guard, x, y, z, turn, tilt) + swing())
end

-- Where it stands in this frame. That is reckoned again when the hero walks on later in the frame, or the player turns it.
local function update()
    local hero = entities.getHero()
    if not hero or not before.x or isFilming then return end
    for name, speed in pairs(SPEEDS) do
        now[name] = approach(before[name], wanted[name], name == "room" and wanted.room > before.room and BACK or speed)
    end
    if entities.getDistance(last, hero) > LEAP then
        now.x, now.y, now.z = hero.x, hero.y, hero.z
    else
        now.x = follow(before.x, last.x, hero.x, WALK)
        now.y = follow(before.y, last.y, hero.y, CLIMB)
        now.z = follow(before.z, last.z, hero.z, WALK)
        local x, z = math.sin(math.rad(now.yaw)), math.cos(math.rad(now.yaw))
        local behind = (now.x - hero.x) * x + (now.z - hero.z) * z - NEARER
        if behind > 0 then now.x, now.z = now.x - x * behind, now.z - z * behind end
    end
    put()
end

local function remember()
    for name, value in pairs(now) do before[name] = value end
end

-- How many degrees beside the hero somebody may be to whom the camera looks past him, to be well inside the picture.
local function findMost(away)
    local eye = Engine.Camera.Main
    local half = math.atan(FOE.within * math.tan(math.rad(eye.FieldOfView / 2)) * eye.Aspect)
    return math.min(FOE.beside, math.deg(half + math.asin(math.min(1, aim() * math.sin(half) / away))))
end

-- Turns towards whom the hero fights.
local function watch(hero, foe)
    local away = entities.getDistance(hero, foe)
    local isNear = away < FOE.touch and not entities.isDefeated(hero)
    if Engine.Time.RealNow < turned + FOE.patience or isNear then return end
    local off, beside, most = entities.getAngle(hero, foe, wanted.yaw), findMost(away), FOE.pace * Engine.Time.RealDelta
    wanted.yaw = wanted.yaw + math.max(-most, math.min(off - math.max(-beside, math.min(off, beside)), most))
    if math.abs(off) <= beside then lost = nil end
end

local function rideAlong(hero)
    local rider = entities.isPassenger(hero) and entities.all[hero.driverId]
    local isKept = rider and (Engine.Time.RealNow < turned + GUEST.patience or rider.state ~= entities.RUNNING)
    looksAround = looksAround and isKept
    if not rider or looksAround then return end
    local way = Engine.Vector3.Transform(Engine.Vector3(0, 0, 1), Kestrun.KxLuaWrapper.GetRoleRotation(rider.id))
    local off = (math.deg(math.atan(way.X, way.Z)) - wanted.yaw + 180) % 360 - 180
    local most = GUEST.pace * Engine.Time.RealDelta
    wanted.yaw = wanted.yaw + math.max(-most, math.min(off * (1 - math.exp(-GUEST.speed * Engine.Time.RealDelta)), most))
end

local function isSeen(entity)
    local x, y = visibility.getScreenPosition(entity)
    return x ~= nil and math.abs(x - 0.5) < 0.5 - FOE.edge and y > FOE.edge
end

local function lookFor(struck)
    local time = Engine.Time.RealNow
    if deeds.isSteered() then led, lost = time, nil end
    if struck ~= watched then
        watched, seen, lost = struck, time, nil
        if struck then wanted.away = tables.row("monster", struck.row).circles > 0 and 1 or 0 end
    end
    if not struck then
        if time > seen + AWAY.after then wanted.away = 0 end
    elseif isSeen(struck) then
        seen = time
    else
        wanted.away = 1
        if time > math.max(seen + AWAY.patience, led + AWAY.led) then lost = struck end
    end
end

-- Who gets up looks where one goes on from there, as who arrives does, and has the camera behind him.
local function lookAhead(hero)
    wanted.yaw, wanted.pitch = ahead.yaw, ahead.pitch
    now.yaw, now.pitch = ahead.yaw, ahead.pitch
    now.x, now.y, now.z = hero.x, hero.y, hero.z
    deeds.face(ahead.yaw)
end

-- At once, also after a story.
function camera.lookAhead() lookAhead(entities.getHero()) end

-- Each frame, with the foe whom the hero fights, if there is one.
function camera.step(struck)
    local hero = entities.getHero()
    if not hero then return end
    local isFallen = entities.isDefeated(hero)
    if wasFallen and not isFallen then lookAhead(hero) end
    wasFallen = isFallen
    -- It still stands there, and would soon hide whom it has struck down.
    local foe = place.findFightingGuardian() or isFallen and place.findGuardian() or nil
    lookFor(struck)
    if foe or lost then watch(hero, foe or lost) else rideAlong(hero) end
    if wanted.meeting == LINGERING and (not actions.STANDING[hero.state] or Engine.Time.RealNow > lingers) then wanted.meeting = 0 end
    if wanted.meeting == 0 and Engine.Time.RealNow >= turned + FOE.patience then
        wanted.aside = sideView.step(hero, wanted.yaw, wanted.aside)
    elseif wanted.meeting == 1 then
        wanted.aside = talk.keepTurn(wanted.yaw, hero, partner, wanted.aside)
    end
    if now.x then
        local distance, turn, tilt = aim()
        turn = turn - math.rad(now.beside)
        wanted.over, wanted.room, wanted.beside = placement.findView(now, stand, NEAREST, distance, turn, tilt)
    end
    wanted.fighting, guard = foe and 1 or 0, foe or guard
    wanted.farther = foe and now.x and guardian.findFarther(now, guard, aim, stand) or 0
    wanted.riding = riding.isRiding(hero) and 1 or 0
    wanted.lying = hero.isDead and 1 or 0
    remember()
    last.x, last.y, last.z = hero.x, hero.y, hero.z
    seconds = Engine.Time.RealDelta
    update()
end

function camera.turn(x, y)
    wanted.yaw = wanted.yaw + x * TURN
    wanted.pitch = math.max(LOWEST, math.min(wanted.pitch - y * TURN, STEEPEST))
    turned, looksAround, lost = Engine.Time.RealNow, true, nil
    update()
end

-- By so many notches nearer.
function camera.zoom(notches)
    wanted.distance = math.max(NEAREST, math.min(wanted.distance * (1 - ZOOM) ^ notches, farthest))
end

-- Both the hero and somebody with whom he speaks; nil ends that. It goes on looking that way, or whoever walks off wouldn't know
-- where to.
function camera.showTalk(entity)
    wanted.meeting = entity and 1 or 0
    if entity then
        partner = entity
        wanted.aside = talk.findTurn(wanted.yaw, entities.getHero(), entity)
        return
    end
    wanted.yaw, now.yaw = wanted.yaw + now.aside, now.yaw + now.aside
    wanted.aside, now.aside = 0, 0
    remember()
end

-- After a talk, for so many seconds: both can still be seen from nearer than usual, until the hero goes on.
function camera.stayNear(time)
    wanted.meeting, lingers = LINGERING, Engine.Time.RealNow + time
end

-- For a while at a part of the usual distance, turned by so many degrees, and so many degrees down; nil ends that.
function camera.inspect(turn, pitch, part)
    local usual = wanted.before or { yaw = wanted.yaw, pitch = wanted.pitch, distance = wanted.distance }
    wanted.before = turn and usual
    wanted.yaw = usual.yaw + (turn or 0)
    wanted.pitch = pitch or usual.pitch
    wanted.distance = part and USUAL * part or usual.distance
end

-- Each frame of a story: from a place towards another, and not at the hero until `camera.follow`.
function camera.showStoryFrame(x, y, z, to)
    isFilming = true
    now.nudge = approach(now.nudge, 0, SPEEDS.nudge)
    show(x, y, z, math.atan(to.x - x, to.z - z), math.atan(y - to.y, entities.getDistance({ x = x, z = z }, to)) + swing())
end

function camera.followHero() isFilming = false end

-- The direction on the ground that is up and right on the screen, by so much.
function camera.getDirection(right, up)
    local turn = math.rad(now.yaw)
    return right * math.cos(turn) + up * math.sin(turn), up * math.cos(turn) - right * math.sin(turn)
end

data.listen(data.POSITION, function(record)
    if record.id == entities.heroId then update() end
end)

-- A new place is first seen from afar, in the direction that its own camera has.
events.listen(events.SCENE_OPENED, function(x, y, z)
    local angles = Engine.Camera.Main.Transform.LocalEulerAngles
    ahead.yaw, ahead.pitch = angles.Y, angles.X
    farthest = place.getMaxCameraDistance()
    wanted, now = view(angles.Y, angles.X, USUAL), view(angles.Y, angles.X + 12, farthest)
    now.x, now.y, now.z = x, y, z
    last = { x = x, y = y, z = z }
    partner = last
    remember()
    put()
end)

-- On the way to another place it follows nobody.
events.listen(events.SCENE_CHANGE, function() before, now, isFilming = {}, view(0, 0, USUAL), false end)

events.listen(events.SHAKE, function(kind) now.nudge = math.max(now.nudge, NUDGES[kind] or 0) end)

return camera
