-- The camera follows the hero softly. The player turns it by dragging, and brings it nearer with the wheel.
local beings = require("beings")
local cairn = require("hollow.cairn")
local data = require("data")
local events = require("events")
local face = require("play.hero").face
local findFarthest = require("place").farthest
local ground = require("ground")
local peek = require("play.peek")
local riding = require("play.riding")
local sight = require("sight")
local tables = require("tables")
local thicket = require("play.thicket")
local ways = require("ways")

-- Where it looks, in metres above the hero's feet: from near at his face, from afar over him at the land.
local NEAR_AIM, FAR_AIM = 1.4, 2.9
local NEAREST, USUAL = 2.5, 7.8
-- Where it would stand in a tree or a rock it comes nearer, by steps of so many metres, and goes back slowly: as quickly as this.
local STEP, BACK = 0.6, 1.2
-- But not so near that only his face is seen: then it rather looks down more steeply, by steps of so many degrees.
local CLOSE, RISE = 4.5, 8
-- Degrees that it looks down.
local LOWEST, STEEPEST = -8, 65
-- Metres that it keeps above the ground.
local CLEARANCE = 0.5
-- Degrees for each pixel, and part of the distance for each notch of the wheel.
local TURN, ZOOM = 0.25, 0.12
-- What it follows, and how quickly: a second divided by this later, a third of the way is left.
local WALK, CLIMB = 9, 5
local SPEEDS = {
    yaw = 20, pitch = 20, distance = 6, room = 10, over = 4, nudge = 12, meeting = 4, aside = 4, riding = 3, lying = 3, fighting = 2,
    circling = 1.5, farther = 2,
}
-- Whoever rolls or rides towards it comes nearer by so many metres at most, or he would leave the picture.
local NEARER = 0.4
-- Who is farther away than this hasn't walked there.
local LEAP = 6
-- Degrees that a blow nudges it by, for each kind of shake that the tables name, and how fast it swings.
local NUDGES, SWING = { 0.5, 1.2, 2.2 }, 70

-- Who speaks is seen nearer, by a part of the way, and above the window with his words, by so many metres.
local CLOSER, LOWER = 0.35, 1.1
-- In a narrow window only as near as leaves so many metres beside both in the picture.
local BESIDE = 0.95
-- Degrees between its view and the hero's: with fewer one of the two would stand behind the other, with more it would see the
-- speaker's back. It turns by as few of these as it can to see them so, and with no stone or tree on so many metres before it, nor
-- so near beside its view.
local APART, FACING = 24, 75
local TURNS = { 0, 20, -20, 40, -40, 60, -60, 80, -80, 100, -100, 120, -120, 140, -140 }
local FREE, SIDE = { 2, 3.5, 5 }, 1.1
-- A rider is seen from farther away, by a part of the way, but at least from so many metres, or his horse would lose its legs. He sits
-- higher.
local FARTHER, LEAST, HIGHER = 0.25, 8.5, 0.7
-- Who guards a place is seen whole, below the bar with his life, and so is the red ground around the hero: from so much farther
-- away, and so many degrees more from above. When the hero lies before him it goes back once more. He is at most so many degrees
-- beside its view of the hero, or it turns by so many a second; not for some seconds after the player has turned it, nor for whom
-- the hero touches, unless he lies there.
local WIDER, BEATEN, STEEPER = 0.3, 0.2, 9
local ASIDE, TURNING, PATIENCE, TOUCHES = 32, 140, 1.5, 1.5
-- That bar covers so much of the picture's height, his head ends so many metres above his feet, and the hero's feet stay so far above
-- the picture's lower edge. Where both don't fit between, it goes back by up to such a part of the way.
local BAR, HEAD, FEET, FARTHER_BACK = 0.11, 5.8, 0.1, 0.6
-- Any other foe may be wherever the player sees him: not in this part of the picture's width and height at its edges. Those who fly
-- in circles around the hero come back by themselves: for them it goes farther away, by a part of the way, until so many seconds
-- after the fight, and turns only to who has been out of the picture for some seconds all the same, gently, and until he is in it.
local EDGE, AROUND, AFTER, AWAY, GENTLY = 0.06, 0.32, 3, 3.5, 50
-- Where it stands so many metres higher than the hero, a cliff may hide him. Then it looks down past the edge, over which his chest
-- is seen, at most so steeply.
local CLIFF, CHEST, OVER = 1.5, 1, 62
-- Who lies there is seen from so many metres lower, or his head would be below the picture.
local LYING = 1.2
local RIGHT = 1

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
-- When the player has turned it.
local turned = 0
-- At whom he strikes, and when that one was last seen; and the same foe once he is lost, until it has turned to him.
local watched, seen, lost = nil, 0, nil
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

-- From how far away both are seen who speak with each other.
local function findWhole(turn)
    if now.meeting < 0.01 then return 0 end
    local eye, x, z = Engine.Camera.Main, partner.x - now.x, partner.z - now.z
    local across, along = x * math.cos(turn) - z * math.sin(turn), x * math.sin(turn) + z * math.cos(turn)
    return (math.abs(across) / 2 + BESIDE) / (math.tan(math.rad(eye.FieldOfView / 2)) * eye.Aspect) + math.abs(along) / 2
end

-- How far away it would be, and how much round and down it looks, if it had room.
local function aim()
    local wider = now.fighting * (WIDER + now.lying * BEATEN + now.farther)
    local distance = now.distance * (1 - now.meeting * CLOSER + now.riding * FARTHER + wider + now.circling * AROUND)
    local turn = math.rad(now.yaw + now.aside)
    return math.min(math.max(distance, now.riding * LEAST, now.meeting * findWhole(turn)), farthest),
        turn, math.rad(math.min(now.pitch + now.fighting * STEEPER, STEEPEST))
end

-- How many degrees it has to look down to see him past the ground between them.
local function findEdge(distance, turn, tilt)
    local back, steepest = distance * math.cos(tilt), 0
    local x, z = math.sin(turn), math.cos(turn)
    if (ground.height(now.x - x * back, now.y, now.z - z * back) or now.y) < now.y + CLIFF then return 0 end
    for away = 1, back do
        local height = ground.height(now.x - x * away, now.y, now.z - z * away) or now.y
        steepest = math.max(steepest, math.atan(height + CLEARANCE - now.y - CHEST, away))
    end
    return math.min(math.deg(steepest), OVER)
end

-- Where it stands so far away from what it looks at, and how high that is.
local function stand(distance, turn, tilt)
    local part = math.min(1, (distance - NEAREST) / (USUAL - NEAREST))
    local height = now.y + NEAR_AIM + (FAR_AIM - NEAR_AIM) * part - now.meeting * LOWER + now.riding * HIGHER - now.lying * LYING
    local back = distance * math.cos(tilt)
    local x, z = now.x - math.sin(turn) * back, now.z - math.cos(turn) * back
    return x + (partner.x - now.x) * now.meeting / 2, height + distance * math.sin(tilt), z + (partner.z - now.z) * now.meeting / 2, height, back
end

-- Which part of the way it can be away.
local function findRoom(distance, turn, tilt)
    for away = distance, NEAREST, -STEP do
        if not thicket.holds(stand(away, turn, tilt)) then return away / distance end
    end
    return NEAREST / distance
end

-- How steeply it looks down to stay far enough from him, and which part of the way it can be away then.
local function findPlace(distance, turn, tilt)
    local enough = math.min(CLOSE, distance) / distance
    for steep = tilt, math.rad(OVER), math.rad(RISE) do
        local room = findRoom(distance, turn, steep)
        if room >= enough then return steep, room end
    end
    return tilt, findRoom(distance, turn, tilt)
end

-- Between which angles it looks down from a place where the bar with his life doesn't hide the head of who guards the place, and the
-- hero stays in the picture; the first is the smaller one where they don't fit into it. Then how much that matters: not for whom it
-- doesn't see, or who stands before the hero.
local function findTilts(x, y, z, turn)
    local eye, east, north = Engine.Camera.Main, math.sin(turn), math.cos(turn)
    local half, foeX, foeZ = math.tan(math.rad(eye.FieldOfView / 2)), guard.x - x, guard.z - z
    local hero, foe = (now.x - x) * east + (now.z - z) * north, foeX * east + foeZ * north
    if foe <= hero / 2 then return 0, 0, 0 end
    local most = math.atan(y - guard.y - HEAD, foe) + math.atan((1 - 2 * BAR) * half)
    local least = math.atan(y - now.y, hero) - math.atan((1 - 2 * FEET) * half)
    local aside = math.abs(foeX * north - foeZ * east) / foe / half / eye.Aspect
    return most, least, math.max(0, math.min(1, 2 * foe / hero - 1, 4 - 3 * aside))
end

-- By which part of the way it goes back until both fit into the picture.
local function findFarther()
    local before, found = now.farther, 0
    for farther = 0, FARTHER_BACK, 0.05 do
        now.farther, found = farther, farther
        local distance, turn, tilt = aim()
        local x, y, z = stand(distance * now.room, turn, tilt)
        local most, least, part = findTilts(x, y, z, turn)
        if part == 0 or least <= most then break end
    end
    now.farther = before
    return found
end

-- From high above it looks up a little, to see his head.
local function showHead(x, y, z, turn, tilt)
    if now.fighting < 0.01 then return tilt end
    local most, least, part = findTilts(x, y, z, turn)
    return tilt - math.max(0, tilt - math.max(most, least)) * now.fighting * part
end

local function place()
    local distance, turn, tilt = aim()
    tilt = math.max(tilt, math.rad(now.over))
    local x, y, z, height, back = stand(distance * now.room, turn, tilt)
    local lowest = (ground.height(x, y, z) or y - CLEARANCE) + CLEARANCE
    if y < lowest then
        -- From higher up it looks at the same place.
        y, tilt = lowest, math.atan(lowest - height, back)
    end
    show(x, y, z, turn, showHead(x, y, z, turn, tilt) + swing())
end

-- Where it stands in this frame. That is reckoned again when the hero walks on later in the frame, or the player turns it.
local function update()
    local hero = beings.hero()
    if not hero or not before.x or isFilming then return end
    for name, speed in pairs(SPEEDS) do
        now[name] = approach(before[name], wanted[name], name == "room" and wanted.room > before.room and BACK or speed)
    end
    if beings.distance(last, hero) > LEAP then
        now.x, now.y, now.z = hero.x, hero.y, hero.z
    else
        now.x = follow(before.x, last.x, hero.x, WALK)
        now.y = follow(before.y, last.y, hero.y, CLIMB)
        now.z = follow(before.z, last.z, hero.z, WALK)
        local x, z = math.sin(math.rad(now.yaw)), math.cos(math.rad(now.yaw))
        local behind = (now.x - hero.x) * x + (now.z - hero.z) * z - NEARER
        if behind > 0 then now.x, now.z = now.x - x * behind, now.z - z * behind end
    end
    place()
end

local function remember()
    for name, value in pairs(now) do before[name] = value end
end

-- Turns towards whom the hero fights, when he would leave the picture or hide him.
local function watch(hero, foe)
    local isNear = beings.distance(hero, foe) < TOUCHES and not beings.isFallen(hero)
    if Engine.Time.RealNow < turned + PATIENCE or isNear then return end
    local off = (math.deg(math.atan(foe.x - hero.x, foe.z - hero.z)) - wanted.yaw + 180) % 360 - 180
    local isGentle = foe == lost and wanted.circling > 0
    local most = (isGentle and GENTLY or TURNING) * Engine.Time.RealDelta
    wanted.yaw = wanted.yaw + math.max(-most, math.min(off - math.max(-ASIDE, math.min(off, ASIDE)), most))
    if math.abs(off) <= ASIDE then lost = nil end
end

local function isSeen(being)
    local x, y = sight.find(being, CHEST / 2)
    return x ~= nil and math.abs(x - 0.5) < 0.5 - EDGE and y > EDGE
end

local function lookFor(struck)
    local now = Engine.Time.RealNow
    if struck ~= watched then
        watched, seen, lost = struck, now, nil
        if struck then wanted.circling = tables.row("monster", struck.row).circles > 0 and 1 or 0 end
    end
    if not struck then
        if now > seen + AFTER then wanted.circling = 0 end
    elseif isSeen(struck) then
        seen = now
        if wanted.circling > 0 then lost = nil end
    elseif now > seen + wanted.circling * AWAY then
        lost = struck
    end
end

-- Who gets up looks where one goes on from there, as who arrives does, and has the camera behind him.
local function lookAhead(hero)
    wanted.yaw, wanted.pitch = ahead.yaw, ahead.pitch
    now.yaw, now.pitch = ahead.yaw, ahead.pitch
    now.x, now.y, now.z = hero.x, hero.y, hero.z
    face(ahead.yaw)
end

-- Each frame, with the foe at whom the hero strikes, if there is one.
function camera.step(struck)
    local hero = beings.hero()
    if not hero then return end
    local isFallen = beings.isFallen(hero)
    if wasFallen and not isFallen then lookAhead(hero) end
    wasFallen = isFallen
    -- It still stands there, and would soon hide whom it has struck down.
    local foe = cairn.foe() or isFallen and cairn.get() or nil
    lookFor(struck)
    if foe or lost then watch(hero, foe or lost) end
    if wanted.meeting == 0 and Engine.Time.RealNow >= turned + PATIENCE then
        wanted.aside = peek.step(hero, wanted.yaw, wanted.aside)
    end
    if now.x then
        local distance, turn, tilt = aim()
        local edge = findEdge(distance, turn, tilt)
        local least = math.max(tilt, math.rad(edge))
        local steep, room = findPlace(distance, turn, least)
        wanted.over, wanted.room = steep > least and math.deg(steep) or edge, room
    end
    wanted.fighting, guard = foe and 1 or 0, foe or guard
    wanted.farther = foe and now.x and findFarther() or 0
    wanted.riding = riding.isOn(hero) and 1 or 0
    wanted.lying = hero.isDead and 1 or 0
    remember()
    last.x, last.y, last.z = hero.x, hero.y, hero.z
    seconds = Engine.Time.RealDelta
    update()
end

function camera.turn(x, y)
    wanted.yaw = wanted.yaw + x * TURN
    wanted.pitch = math.max(LOWEST, math.min(wanted.pitch - y * TURN, STEEPEST))
    turned, lost = Engine.Time.RealNow, nil
    update()
end

-- By so many notches nearer.
function camera.zoom(notches)
    wanted.distance = math.max(NEAREST, math.min(wanted.distance * (1 - ZOOM) ^ notches, farthest))
end

-- Whether it would see the place between two, from somewhere in that direction.
local function isFree(middle, yaw)
    local x, z = math.sin(math.rad(yaw)), math.cos(math.rad(yaw))
    for _, back in ipairs(FREE) do
        for side = -SIDE, SIDE, SIDE do
            local place = { x = middle.x - x * back + z * side, y = middle.y, z = middle.z - z * back - x * side }
            if not ways.areNear(ways.find(middle, place), place, SIDE / 2) then return false end
        end
    end
    return true
end

-- By how many degrees it turns to see both.
local function findTurn(hero, being)
    local off = math.deg(math.atan(being.x - hero.x, being.z - hero.z)) - now.yaw
    local middle = beings.before(hero, being, beings.distance(hero, being) / 2)
    local first
    for _, turn in ipairs(TURNS) do
        local between = math.abs((off - turn + 180) % 360 - 180)
        if between > APART and between < FACING then
            first = first or turn
            if isFree(middle, now.yaw + turn) then return turn end
        end
    end
    return first
end

-- Both the hero and somebody with whom he speaks; nil ends that. It goes on looking that way, or whoever walks off wouldn't know
-- where to.
function camera.meet(being)
    wanted.meeting = being and 1 or 0
    if being then
        partner = being
        wanted.aside = findTurn(beings.hero(), being)
        return
    end
    wanted.yaw, now.yaw = wanted.yaw + now.aside, now.yaw + now.aside
    wanted.aside, now.aside = 0, 0
    remember()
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
function camera.film(x, y, z, to)
    isFilming = true
    now.nudge = approach(now.nudge, 0, SPEEDS.nudge)
    show(x, y, z, math.atan(to.x - x, to.z - z), math.atan(y - to.y, beings.distance({ x = x, z = z }, to)) + swing())
end

function camera.follow() isFilming = false end
function camera.isFilming() return isFilming end

-- The direction on the ground that is up and right on the screen, by so much.
function camera.direction(right, up)
    local turn = math.rad(now.yaw)
    return right * math.cos(turn) + up * math.sin(turn), up * math.cos(turn) - right * math.sin(turn)
end

data.listen(data.POSITION, function(record)
    if record.id == beings.heroId then update() end
end)

-- A new place is first seen from afar, in the direction that its own camera has.
events.listen(events.SCENE_OPENED, function(x, y, z)
    local angles = Engine.Camera.Main.Transform.LocalEulerAngles
    ahead.yaw, ahead.pitch = angles.Y, angles.X
    farthest = findFarthest()
    wanted, now = view(angles.Y, angles.X, USUAL), view(angles.Y, angles.X + 12, farthest)
    now.x, now.y, now.z = x, y, z
    last = { x = x, y = y, z = z }
    partner = last
    remember()
    place()
end)

-- On the way to another place it follows nobody.
events.listen(events.SCENE_CHANGE, function() before, now, isFilming = {}, view(0, 0, USUAL), false end)

events.listen(events.DRAG, function(way)
    if Engine.Input.GetMouseButton(RIGHT) or Engine.Input.TouchCount > 0 then camera.turn(way.X, way.Y) end
end)

events.listen(events.SHAKE, function(kind) now.nudge = math.max(now.nudge, NUDGES[kind] or 0) end)

return camera
