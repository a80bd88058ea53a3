-- The camera. It follows the hero smoothly; the player turns it by dragging, and zooms with the wheel. Besides that,
--
--     camera.showTalk(entity)              shows the hero and somebody who talks with the hero
--     camera.showStoryFrame(x, y, z, aim)  shows something else, until camera.followHero()
--     camera.getDirection(right, up)       translates directions on the screen to directions on the ground
local entities = require("entities")
local data = require("data")
local events = require("events")
local hero = require("play.hero")
local guardian = require("camera.guardian")
local placement = require("camera.placement")
local sideView = require("camera.sideView")
local place = require("place")
local actions = require("play.actions")
local riding = require("play.riding")
local visibility = require("visibility")
local tables = require("tables")
local talk = require("camera.talk")

-- The normal view.
local MIN_DISTANCE = 2.5 -- metres from the hero
local DEFAULT_DISTANCE = 7.8 -- metres from the hero
local NEAR_AIM_HEIGHT = 1.4 -- metres above the hero's feet at which it looks from the minimum distance: the hero's face
local FAR_AIM_HEIGHT = 2.9 -- the same from the default distance: over the hero at the land
local MIN_PITCH = -8 -- degrees that it looks down
local MAX_PITCH = 65
local ARRIVAL_PITCH = 12 -- degrees that it looks down more steeply at first in a new place

-- How much the player's input changes.
local TURN_PER_PIXEL = 0.25 -- degrees
local ZOOM_PER_NOTCH = 0.12 -- part of the distance for each notch of the wheel

-- How quickly the view changes. After one second divided by this speed, about a third of a change is still left.
local WALK_SPEED = 9 -- for the hero's movement on the ground
local HEIGHT_SPEED = 5 -- for the hero's movement up and down
local OBSTACLE_GONE_SPEED = 1.2 -- for "roomScale" when there is room again, and the camera returns to its full distance
local SPEEDS = {
    yaw = 20,
    pitch = 20,
    distance = 6,
    roomScale = 10,
    minPitch = 4,
    shake = 12,
    talking = 4,
    sideYaw = 4,
    obstacleYaw = 3,
    riding = 3,
    lying = 3,
    fighting = 2,
    searching = 1.5,
    moveBack = 2,
}
-- Metres that a hero who rolls or rides towards the camera can come nearer than normal. Otherwise the hero would leave
-- the view.
local MAX_APPROACH = 0.4
-- If the hero moves more metres than this in one frame, it was teleported.
local TELEPORT_DISTANCE = 6

-- The camera shakes after heavy hits.
local SHAKES = { 0.5, 1.2, 2.2 } -- degrees, for each kind of shake in the tables
local SHAKE_FREQUENCY = 70 -- radians per second

local RIDE = {
    extraDistance = 0.25, -- part of the distance that the camera is farther away
    minDistance = 8.5, -- metres from the hero. From nearer, the horse's legs wouldn't be visible.
    height = 0.7, -- metres that the hero sits higher
}
-- How much of the view of a talk remains while the camera stays near after it. The field "talking" of the wanted view has
-- this value only then.
local AFTER_TALK = 0.5
local LYING_HEIGHT = 1.2 -- metres that the camera aims lower if the hero lies on the ground

-- The camera keeps the player's direction, except in two cases: if the hero fights a guardian, and if the hero's foe
-- has left the view for some time. Then it turns until the foe is visible, but no farther than necessary.
local FOE = {
    turnSpeed = 60, -- degrees per second
    playerDelay = 1.5, -- seconds after the player has turned the camera in which it doesn't turn by itself
    minDistance = 1.5, -- metres from the hero. It doesn't turn to foes who are nearer, unless the hero was defeated.
    maxAngle = 90, -- degrees from the camera's direction at which the foe can remain
    visiblePart = 0.7, -- part of the view's half width in which the foe should be
    edge = 0.06, -- part of the view's width and height at its edges where foes count as invisible
}
-- For foes who leave the view during a fight. Those who fly in circles come back by themselves.
local SEARCH = {
    extraDistance = 0.4, -- part of the distance that the camera is farther away
    endDelay = 3, -- seconds after the fight until it comes back
    turnDelay = 1.6, -- seconds for which the foe must be invisible before the camera turns
    steeringDelay = 0.8, -- seconds after the player has steered the hero by keys, whose directions depend on the camera
}
-- If the hero is a passenger, the camera looks where the driver rides.
local PASSENGER = {
    speed = 1.6, -- how quickly it follows, like the values in SPEEDS
    maxTurnSpeed = 75, -- degrees per second
    playerDelay = 4, -- seconds after the player has turned the camera in which it doesn't follow the driver
}

-- Creates a view. "yaw" and "pitch" are in degrees, "distance" is in metres. All other fields have the names in SPEEDS:
--     roomScale      for which part of the distance there is room between obstacles
--     minPitch       degrees that the camera must look down because of obstacles
--     obstacleYaw    degrees that it looks from the side because of obstacles
--     sideYaw        degrees that it looks from the side to show a talk, or a foe behind the hero
--     shake          degrees
--     moveBack       part of the distance that it is farther away, so that a guardian fits into the view
--     talking, riding, lying, fighting, searching    how much of the view for this situation is used, from 0 to 1
local function createView(yaw, pitch, distance)
    local view = { yaw = yaw, pitch = pitch, distance = distance, roomScale = 1 }
    for name in pairs(SPEEDS) do view[name] = view[name] or 0 end
    return view
end

local camera = {}
-- The view that the camera approaches, the one of the previous frame, and the one of this frame. The latter two also
-- have the position (x, y, z) to which the camera looks; while the scene changes, there is none.
local wanted, previous, current = createView(0, 0, DEFAULT_DISTANCE), {}, createView(0, 0, DEFAULT_DISTANCE)
-- The entity with which the hero talks or has talked last, and the last guardian that the hero has fought.
local talkPartner, lastGuardian
-- When the player has turned the camera last, and whether a passenger keeps the direction that the player has chosen.
local playerTurnTime, keepsDirection = 0, false
-- The foe whom the hero fights, and when this foe was visible last.
local opponent, visibleTime = nil, 0
-- The same foe, if it has left the view and the camera has to turn until it is visible again. Otherwise nil.
local lostOpponent
-- When the player has steered the hero by keys last.
local steeringTime = 0
-- When the camera moves back after a talk.
local afterTalkEnd = 0
-- The largest distance from the hero that the place allows, in metres.
local maxDistance = DEFAULT_DISTANCE
-- The direction (yaw, pitch) in which a hero looks who arrives in this place.
local arrivalDirection = {}
-- Whether the hero was defeated in the last frame.
local wasDefeated = false
-- The hero's position in the last frame, and how many seconds ago that was.
local heroPosition, seconds = {}, 0
-- Whether the camera shows a story instead of the hero.
local isShowingStory = false

local function approach(from, to, speed)
    return to + (from - to) * math.exp(-seconds * speed)
end

-- Approaches a value that has changed evenly during this frame. If it goes on like this, such as the position of a
-- running hero, the result follows it at a constant distance, which doesn't depend on the length of the frames.
local function follow(from, oldValue, newValue, speed)
    if seconds <= 0 then return from end
    -- This constant distance. Any other distance shrinks or grows to it.
    local lag = (newValue - oldValue) / (seconds * speed)
    return newValue - lag + (from - oldValue + lag) * math.exp(-seconds * speed)
end

-- Returns the pitch that the shaking adds at this moment, in radians.
local function getShakePitch() return math.rad(current.shake) * math.sin(Engine.Time.RealNow * SHAKE_FREQUENCY) end

-- Places the camera. The angles are in radians.
local function setCamera(x, y, z, yaw, pitch)
    local halfYaw, halfPitch = yaw / 2, pitch / 2
    -- The client needs the rotation as a quaternion: by the pitch around the x axis, and then by the yaw around the y axis.
    local quaternionX, quaternionY = math.cos(halfYaw) * math.sin(halfPitch), math.sin(halfYaw) * math.cos(halfPitch)
    local quaternionZ, quaternionW = -math.sin(halfYaw) * math.sin(halfPitch), math.cos(halfYaw) * math.cos(halfPitch)
    local updatesRotation = true
    Kestrun.KxLuaWrapper.UpdateCamera(x, y, z, updatesRotation, quaternionX, quaternionY, quaternionZ, quaternionW)
end

-- Returns the distance, yaw and pitch that the camera would have without obstacles. The angles are in radians.
local function getUnblockedView()
    -- Each situation changes the distance by a part of it.
    local talkPart, ridePart = current.talking * talk.CLOSER, current.riding * RIDE.extraDistance
    local fightPart = current.fighting *
        (guardian.EXTRA_DISTANCE + current.lying * guardian.EXTRA_DISTANCE_DEFEATED + current.moveBack)
    local searchPart = current.searching * SEARCH.extraDistance
    local distance = current.distance * (1 - talkPart + ridePart + fightPart + searchPart)

    local yaw = math.rad(current.yaw + current.sideYaw + current.obstacleYaw)
    local minRideDistance = current.riding * (1 - current.talking) * RIDE.minDistance
    local minTalkDistance = current.talking * talk.getDistance(current, talkPartner, yaw)
    distance = math.min(math.max(distance, minRideDistance, minTalkDistance), maxDistance)
    local pitch = math.min(current.pitch + current.fighting * guardian.EXTRA_PITCH, MAX_PITCH)
    return distance, yaw, math.rad(pitch)
end

-- Returns the camera's position for a distance and a direction, the height at which it looks, and its horizontal
-- distance from there.
local function getPosition(distance, yaw, pitch)
    local part = math.min(1, (distance - MIN_DISTANCE) / (DEFAULT_DISTANCE - MIN_DISTANCE))
    local standingAim = NEAR_AIM_HEIGHT + (FAR_AIM_HEIGHT - NEAR_AIM_HEIGHT) * part
    local heroAim = standingAim + current.riding * RIDE.height - current.lying * LYING_HEIGHT
    local aimHeight = current.y + heroAim + current.talking * (talk.getAimHeight(distance) - heroAim)
    local back = distance * math.cos(pitch)
    -- During a talk it looks at the point between the two.
    local x = current.x - math.sin(yaw) * back + (talkPartner.x - current.x) * current.talking / 2
    local z = current.z - math.cos(yaw) * back + (talkPartner.z - current.z) * current.talking / 2
    return x, aimHeight + distance * math.sin(pitch), z, aimHeight, back
end

local function showCurrentView()
    local distance, yaw, pitch = getUnblockedView()
    pitch = math.max(pitch, math.rad(current.minPitch))
    local x, y, z, aimHeight, back = getPosition(distance * current.roomScale, yaw, pitch)
    local minHeight = placement.getMinHeight(x, y, z)
    if y < minHeight then
        -- From higher up it looks at the same point.
        y, pitch = minHeight, math.atan(minHeight - aimHeight, back)
    end
    setCamera(x, y, z, yaw, guardian.limitPitch(current, lastGuardian, x, y, z, yaw, pitch) + getShakePitch())
end

-- Calculates and shows the view of this frame. This is repeated if the hero moves or the player turns the camera later
-- in the frame.
local function updateView()
    local heroEntity = entities.getHero()
    if not heroEntity or not previous.x or isShowingStory then return end

    for name, speed in pairs(SPEEDS) do
        local isObstacleGone = name == "roomScale" and wanted.roomScale > previous.roomScale
        current[name] = approach(previous[name], wanted[name], isObstacleGone and OBSTACLE_GONE_SPEED or speed)
    end

    if entities.getDistance(heroPosition, heroEntity) > TELEPORT_DISTANCE then
        current.x, current.y, current.z = heroEntity.x, heroEntity.y, heroEntity.z
    else
        current.x = follow(previous.x, heroPosition.x, heroEntity.x, WALK_SPEED)
        current.y = follow(previous.y, heroPosition.y, heroEntity.y, HEIGHT_SPEED)
        current.z = follow(previous.z, heroPosition.z, heroEntity.z, WALK_SPEED)
        -- The hero mustn't come too near to the camera.
        local x, z = math.sin(math.rad(current.yaw)), math.cos(math.rad(current.yaw))
        local excess = (current.x - heroEntity.x) * x + (current.z - heroEntity.z) * z - MAX_APPROACH
        if excess > 0 then current.x, current.z = current.x - x * excess, current.z - z * excess end
    end
    showCurrentView()
end

local function savePreviousView()
    for name, value in pairs(current) do previous[name] = value end
end

-- Returns the largest angle between the camera's direction and the direction from the hero to a foe at which the foe is
-- well visible. The argument is the foe's distance from the hero.
local function getMaxFoeAngle(distance)
    local eye = Engine.Camera.Main
    -- Seen from the camera, this is the largest angle between the hero and the foe.
    local halfAngle = math.atan(FOE.visiblePart * math.tan(math.rad(eye.FieldOfView / 2)) * eye.Aspect)
    -- The camera, the hero and the foe form a triangle. By the law of sines, this is its angle at the foe.
    local cameraDistance = getUnblockedView()
    local foeCorner = math.asin(math.min(1, cameraDistance * math.sin(halfAngle) / distance))
    return math.min(FOE.maxAngle, math.deg(halfAngle + foeCorner))
end

-- Turns the camera until a foe is visible.
local function turnToFoe(heroEntity, foe)
    local distance = entities.getDistance(heroEntity, foe)
    local isTooNear = distance < FOE.minDistance and not entities.isDefeated(heroEntity)
    if Engine.Time.RealNow < playerTurnTime + FOE.playerDelay or isTooNear then return end

    local angle = entities.getAngle(heroEntity, foe, wanted.yaw)
    local maxAngle = getMaxFoeAngle(distance)
    -- By how many degrees the foe is outside, to the right or, if negative, to the left.
    local excess = angle - math.max(-maxAngle, math.min(angle, maxAngle))
    local maxTurn = FOE.turnSpeed * Engine.Time.RealDelta
    wanted.yaw = wanted.yaw + math.max(-maxTurn, math.min(excess, maxTurn))
    if math.abs(angle) <= maxAngle then lostOpponent = nil end
end

-- Turns the camera where the driver rides, if the hero is a passenger. After the player has turned the camera, it keeps
-- that direction for some seconds, and until the horse moves on.
local function followDriver(heroEntity)
    local driver = entities.isPassenger(heroEntity) and entities.all[heroEntity.driverId]
    if not driver then
        keepsDirection = false
        return
    end
    local isWaiting = Engine.Time.RealNow < playerTurnTime + PASSENGER.playerDelay or driver.state ~= entities.RUNNING
    keepsDirection = keepsDirection and isWaiting
    if keepsDirection then return end

    local forward = Engine.Vector3.Transform(Engine.Vector3(0, 0, 1), Kestrun.KxLuaWrapper.GetRoleRotation(driver.id))
    local angle = (math.deg(math.atan(forward.X, forward.Z)) - wanted.yaw + 180) % 360 - 180
    local turn = angle * (1 - math.exp(-PASSENGER.speed * Engine.Time.RealDelta))
    local maxTurn = PASSENGER.maxTurnSpeed * Engine.Time.RealDelta
    wanted.yaw = wanted.yaw + math.max(-maxTurn, math.min(turn, maxTurn))
end

local function isVisible(entity)
    local x, y = visibility.getScreenPosition(entity)
    return x ~= nil and math.abs(x - 0.5) < 0.5 - FOE.edge and y > FOE.edge
end

-- Notices when the hero's opponent leaves the view.
local function watchOpponent(newOpponent)
    local now = Engine.Time.RealNow
    if hero.isSteered() then steeringTime, lostOpponent = now, nil end
    if newOpponent ~= opponent then
        opponent, visibleTime, lostOpponent = newOpponent, now, nil
        if opponent then
            -- Foes who fly in circles leave the view again and again, so the camera is farther away from the beginning.
            local fliesInCircles = tables.row("monster", opponent.row).circles > 0
            wanted.searching = fliesInCircles and 1 or 0
        end
    end

    if not opponent then
        if now > visibleTime + SEARCH.endDelay then wanted.searching = 0 end
    elseif isVisible(opponent) then
        visibleTime = now
    else
        wanted.searching = 1
        local turnTime = math.max(visibleTime + SEARCH.turnDelay, steeringTime + SEARCH.steeringDelay)
        if now > turnTime then lostOpponent = opponent end
    end
end

-- Places the camera behind the hero, and turns both in a direction.
local function lookTo(heroEntity, yaw)
    wanted.yaw, wanted.pitch = yaw, arrivalDirection.pitch
    current.yaw, current.pitch = yaw, arrivalDirection.pitch
    current.x, current.y, current.z = heroEntity.x, heroEntity.y, heroEntity.z
    hero.turnTo(yaw)
end

-- Does the same for other modules, also after a story. The direction is that to a position or, without an argument, the
-- one in which a hero looks who arrives in this place.
function camera.lookAhead(goal)
    local heroEntity = entities.getHero()
    lookTo(heroEntity, goal and entities.getAngle(heroEntity, goal, 0) or arrivalDirection.yaw)
end

-- Updates how far the camera looks from the side, because of a talk or of a foe whom the hero hides.
local function updateSideYaw(heroEntity)
    if wanted.talking == 0 and Engine.Time.RealNow >= playerTurnTime + FOE.playerDelay then
        wanted.sideYaw = sideView.step(heroEntity, wanted.yaw, wanted.sideYaw)
    elseif wanted.talking == 1 then
        wanted.sideYaw = talk.updateTurn(wanted.yaw, heroEntity, talkPartner, wanted.sideYaw)
    end
end

-- Runs in each frame. The argument is the foe whom the hero fights, or nil.
function camera.step(newOpponent)
    local heroEntity = entities.getHero()
    if not heroEntity then return end

    local isDefeated = entities.isDefeated(heroEntity)
    if wasDefeated and not isDefeated then lookTo(heroEntity, arrivalDirection.yaw) end
    wasDefeated = isDefeated

    -- A guardian that has defeated the hero still stands there. The camera treats it like one that fights, so that it
    -- doesn't hide the hero.
    local fightingGuardian = place.findFightingGuardian() or isDefeated and place.findGuardian() or nil
    watchOpponent(newOpponent)
    local foe = fightingGuardian or lostOpponent
    if foe then turnToFoe(heroEntity, foe) else followDriver(heroEntity) end

    local isAfterTalk = wanted.talking == AFTER_TALK
    if isAfterTalk and (not actions.STANDING[heroEntity.state] or Engine.Time.RealNow > afterTalkEnd) then wanted.talking = 0 end
    updateSideYaw(heroEntity)

    if current.x then
        local distance, yaw, pitch = getUnblockedView()
        local yawWithoutObstacles = yaw - math.rad(current.obstacleYaw)
        wanted.minPitch, wanted.roomScale, wanted.obstacleYaw =
            placement.findView(current, getPosition, MIN_DISTANCE, distance, yawWithoutObstacles, pitch)
    end
    wanted.fighting = fightingGuardian and 1 or 0
    lastGuardian = fightingGuardian or lastGuardian
    wanted.moveBack = fightingGuardian and current.x
        and guardian.findMoveBack(current, lastGuardian, getUnblockedView, getPosition) or 0
    wanted.riding = riding.isRiding(heroEntity) and 1 or 0
    wanted.lying = heroEntity.isDead and 1 or 0

    savePreviousView()
    heroPosition.x, heroPosition.y, heroPosition.z = heroEntity.x, heroEntity.y, heroEntity.z
    seconds = Engine.Time.RealDelta
    updateView()
end

-- Turns the camera after the player has dragged by this many pixels.
function camera.turn(x, y)
    wanted.yaw = wanted.yaw + x * TURN_PER_PIXEL
    wanted.pitch = math.max(MIN_PITCH, math.min(wanted.pitch - y * TURN_PER_PIXEL, MAX_PITCH))
    playerTurnTime, keepsDirection, lostOpponent = Engine.Time.RealNow, true, nil
    updateView()
end

-- Brings the camera nearer, or moves it back if the number of notches is negative.
function camera.zoom(notches)
    wanted.distance = math.max(MIN_DISTANCE, math.min(wanted.distance * (1 - ZOOM_PER_NOTCH) ^ notches, maxDistance))
end

-- Shows the hero together with an entity with which the hero talks. Nil ends that.
function camera.showTalk(entity)
    wanted.talking = entity and 1 or 0
    if entity then
        talkPartner = entity
        wanted.sideYaw = talk.findTurn(wanted.yaw, entities.getHero(), entity)
        return
    end
    -- It keeps the direction of the talk. Otherwise the keys would lead a hero who walks away elsewhere.
    wanted.yaw, current.yaw = wanted.yaw + current.sideYaw, current.yaw + current.sideYaw
    wanted.sideYaw, current.sideYaw = 0, 0
    savePreviousView()
end

-- After a talk: stays nearer than usual, so that both are visible, for some seconds or until the hero moves.
function camera.stayNear(duration)
    wanted.talking, afterTalkEnd = AFTER_TALK, Engine.Time.RealNow + duration
end

-- Shows the hero from another direction: turned by some degrees, with a pitch in degrees, and from a part of the
-- default distance. Without arguments the camera returns to the view before that, which "wanted.normal" keeps.
function camera.inspect(turn, pitch, distancePart)
    local normal = wanted.normal or { yaw = wanted.yaw, pitch = wanted.pitch, distance = wanted.distance }
    wanted.normal = turn and normal
    wanted.yaw = normal.yaw + (turn or 0)
    wanted.pitch = pitch or normal.pitch
    wanted.distance = distancePart and DEFAULT_DISTANCE * distancePart or normal.distance
end

-- Looks from a position at another one. A story calls this in each frame, and at its end "followHero".
function camera.showStoryFrame(x, y, z, aim)
    isShowingStory = true
    current.shake = approach(current.shake, 0, SPEEDS.shake)
    local aimX, aimZ = aim.x - x, aim.z - z
    local distance = math.sqrt((x - aim.x) ^ 2 + (z - aim.z) ^ 2)
    setCamera(x, y, z, math.atan(aimX, aimZ), math.atan(y - aim.y, distance) + getShakePitch())
end

function camera.followHero() isShowingStory = false end

-- Translates a direction on the screen to one on the ground: returns x and z.
function camera.getDirection(right, up)
    local yaw = math.rad(current.yaw)
    return right * math.cos(yaw) + up * math.sin(yaw), up * math.cos(yaw) - right * math.sin(yaw)
end

data.listen(data.POSITION, function(record)
    if record.id == entities.heroId then updateView() end
end)

-- In a new place the camera begins far away, in the direction of the place's own camera, and then approaches the hero.
events.listen(events.SCENE_OPENED, function(x, y, z)
    local angles = Engine.Camera.Main.Transform.LocalEulerAngles
    arrivalDirection.yaw, arrivalDirection.pitch = angles.Y, angles.X
    maxDistance = place.getMaxCameraDistance()
    wanted = createView(angles.Y, angles.X, DEFAULT_DISTANCE)
    current = createView(angles.Y, angles.X + ARRIVAL_PITCH, maxDistance)
    current.x, current.y, current.z = x, y, z
    heroPosition = { x = x, y = y, z = z }
    -- "getPosition" always needs a partner, even before the first talk.
    talkPartner = heroPosition
    savePreviousView()
    showCurrentView()
end)

events.listen(events.SCENE_CHANGE, function()
    previous, current, isShowingStory = {}, createView(0, 0, DEFAULT_DISTANCE), false
end)

events.listen(events.SHAKE, function(kind) current.shake = math.max(current.shake, SHAKES[kind] or 0) end)

return camera
