-- The keys, clicks and the stick of touch screens, while no window covers the game.
--
-- Everything has an effect in the same frame. While the loading screen covers the place, presses do nothing, then or
-- later; but keys that are still held afterwards move the hero.
local entities = require("entities")
local camera = require("play.camera")
local clicks = require("clicks")
local prompt = require("play.prompt")
local loadingScreen = require("loadingScreen")
local drag = require("play.drag")
local task = require("play.task")
local events = require("events")
local friends = require("play.friends")
local gates = require("play.gates")
local gestures = require("play.gestures")
local hero = require("play.hero")
local pointerWalk = require("play.pointerWalk")
local horizon = require("play.horizon")
local clickAssist = require("play.clickAssist")
local keys = require("keys")
local pointer = require("pointer")
local actions = require("play.actions")
local riding = require("play.riding")
local tables = require("tables")
local target = require("play.target")
local items = require("play.items")

local input, key = Engine.Input, Engine.Key
-- Degrees per second with which a running hero changes its direction.
local TURN_SPEED = 720
-- The effect at a position to which the hero walks.
local GROUND_MARK = math.tointeger(tables.parameter("clickGroundEffect"))

local controls = {}
-- How far the player moves the stick to the right and up, and whether the player has just begun to.
local stickX, stickY, isStickNew = 0, 0, false
-- The direction in which the hero runs while keys or the stick steer it, and the one in which these point, in degrees.
-- The first is nil while they don't steer the hero.
local heroDirection, wantedDirection

local function isReady() return entities.getHero() ~= nil and not loadingScreen.coversScene() end

local function steerTo(degrees)
    heroDirection = degrees
    hero.steer(math.sin(math.rad(degrees)), math.cos(math.rad(degrees)))
end

-- Rolls in the direction of the keys, even if the hero hasn't finished its turn to it yet.
local function roll()
    if hero.isSteered() then steerTo(wantedDirection) end
    local isRolling = hero.roll()
    if isRolling then task.stopFighting() end
end

local function toggleRiding()
    local isChanging = riding.toggle()
    if isChanging then task.stopFighting() end
end

local ACTIONS = {
    [key.D1] = function() task.useSkill(1) end,
    [key.D2] = function() task.useSkill(2) end,
    [key.D3] = function() task.useSkill(3) end,
    [key.D4] = function() task.useSkill(4) end,
    [key.D5] = function() gestures.start("wave") end,
    [key.D6] = function() gestures.start("dance") end,
    [key.D7] = function() gestures.start("sit") end,
    [key.Space] = roll,
    [key.R] = toggleRiding,
    [key.E] = prompt.interact,
    [key.Tab] = task.selectNextFoe,
}

-- Returns the direction for this frame. A running hero turns in a curve, even if the keys change suddenly.
local function getNextDirection()
    if not heroDirection then return wantedDirection end
    local difference = (wantedDirection - heroDirection + 180) % 360 - 180
    local maxTurn = TURN_SPEED * Engine.Time.RealDelta
    return heroDirection + math.max(-maxTurn, math.min(difference, maxTurn))
end

local function stopSteering()
    heroDirection = nil
    hero.steer(0, 0)
end

-- Returns whether the player begins to steer the hero in this frame. Resets "isStickNew", so it must be called only once.
local function takeSteeringStart()
    local isNew = isStickNew or keys.isMovePressed()
    isStickNew = false
    return isNew
end

local function isBusy()
    return task.isActive() or actions.isWaiting() or entities.getHero().state ~= entities.STANDING
end

local function updateSteering()
    local isNew = takeSteeringStart()
    local right, up = keys.getMoveDirection()
    right, up = right + stickX, up + stickY
    if right == 0 and up == 0 then
        stopSteering()
        return
    end

    -- A click or another key may have given the hero a task while movement keys were held. The task comes first then,
    -- until a movement key is pressed again.
    local wasInterrupted = heroDirection and not hero.isSteered()
    if wasInterrupted and not isNew and isBusy() then return end

    task.stop()
    pointerWalk.stop()
    actions.startSteering(isNew)
    local x, z = camera.getDirection(right, up)
    wantedDirection = math.deg(math.atan(x, z))
    steerTo(getNextDirection())
end

-- A hero who arrives looks in the direction of the camera.
events.listen(events.ENTITY_ADDED, function(id)
    if id ~= entities.heroId then return end
    heroDirection = nil
    hero.turnTo(Engine.Camera.Main.Transform.EulerAngles.Y)
end)

local function approach(entity)
    clickAssist.remember(entity)
    task.approach(entity)
end

-- Returns the entity whose name was clicked, if the hero can do something with it.
local function findByName(clicked)
    local entity = clicked.named
    return entity and task.isPossible(entity) and entity or nil
end

-- Returns whether a click where an entity's name covers the body of another entity is for the name.
local function isNameFirst(named, entity)
    -- The clickable area of doodads, that is, of kites and stones, is larger than they are.
    if entity.kind == entities.DOODAD then return true end
    local eye = Engine.Camera.Main.Transform.Position
    local from = { x = eye.X, z = eye.Z }
    return entities.getDistance(from, named) < entities.getDistance(from, entity)
end

-- Returns the entity whose body was clicked, or whose name is in front of that body. Entities with which the hero can't
-- do anything are ignored, so that the player can click those behind them.
local function findByBody(clicked)
    local named = findByName(clicked)
    for _, entity in ipairs(clicked.entities) do
        if task.isPossible(entity) then
            local found = entity
            if named and isNameFirst(named, entity) then found = named end
            if target.isFoe(found) then return found end
            -- The click may have been meant for a foe who was there a moment ago.
            return clickAssist.findFoe() or found
        end
    end
    return nil
end

-- Returns the entity that the player has clicked, or has missed narrowly.
local function findClicked(clicked)
    local x, y, z = clicked.x, clicked.y, clicked.z
    return findByBody(clicked) or findByName(clicked)
        or clickAssist.findFoe(x, y, z) or items.findClicked(x, y, z) or target.findClicked(x, y, z)
end

-- Marks the position to which the hero walks. The client does this itself if the ground was clicked and nothing is in
-- front of it.
local function markGround(position)
    -- All marks have the same number, so that a new one moves the one that is still there.
    local number, waitsForFile = 0, false
    Kestrun.KxLuaWrapper.AddEffectToScene(GROUND_MARK, position.x, position.y, position.z, number, waitsForFile)
end

-- Sends the hero to the clicked ground, to the clicked gate, or, after a click on the sky, far in that direction.
local function walkToClicked(clicked, gate)
    if gate then
        gates.explainBars()
        task.walkTo(gate.x, gate.y, gate.z)
        return
    end

    if clicked.isSky then
        local position = horizon.findPosition(clicked.x, clicked.z)
        if not position then
            actions.refuse()
            return
        end
        markGround(position)
        task.walkTo(position.x, position.y, position.z)
        return
    end

    local position = clicks.findWalkTarget(clicked)
    if clicked.isSolid or #clicked.entities > 0 then markGround(position) end
    task.walkTo(position.x, position.y, position.z)
    -- From now on, the hero follows the pointer if the player keeps the mouse button down.
    pointerWalk.start()
end

-- Handles a click. The argument is what was at the pointer, as "clicks.findTarget" returns it.
function controls.click(clicked)
    if not isReady() then return end
    local entity = findClicked(clicked)
    local gate = gates.findClicked(clicked.x, clicked.y, clicked.z)

    local visibleEntity = clicked.named or clicked.entities[1]
    if visibleEntity and visibleEntity ~= entity then target.lookAt(visibleEntity) end

    if entity then
        approach(entity)
        return
    end

    -- A click on a friend's name leads the hero to the friend. "target.lookAt" has made the friend the target above, unless
    -- the hero has a foe. In that case, the click is for what is behind the name.
    local named = clicked.named
    if named and named == target.get() and friends.findMeetingPoint(named) then
        friends.goTo(named)
        return
    end
    walkToClicked(clicked, gate)
end

-- Runs in each frame, also while a window is open beside the game.
function controls.handleClicks()
    if pointer.wasPressed() and not pointer.isOverWindow() and isReady() then controls.click(clicks.findTarget()) end
end

-- Sets how far the player moves the stick of a touch screen, from -1 to 1.
function controls.setStick(x, y)
    local wasReleased = stickX == 0 and stickY == 0
    local isMoved = x ~= 0 or y ~= 0
    isStickNew = isStickNew or wasReleased and isMoved
    stickX, stickY = x, y
end

-- Does what a key does. The buttons of touch screens call this, too.
function controls.pressKey(code)
    local act = ACTIONS[code]
    if not act or not isReady() then return end
    entities.updateAllPositions()
    act()
end

-- Ends all steering, because a window needs the keys or the stick.
function controls.release()
    stickX, stickY = 0, 0
    stopSteering()
    pointerWalk.stop()
end

events.listen(events.SCENE_CHANGE, controls.release)

-- Runs in each frame in which no window covers the game.
function controls.step()
    if not isReady() then return end
    updateSteering()
    pointerWalk.step()
    for index = 0, input.PressedCount - 1 do controls.pressKey(input.GetPressed(index)) end
    drag.step()
    if input.Scroll.Y ~= 0 and not pointer.isOverWindow() then camera.zoom(input.Scroll.Y) end
end

return controls
