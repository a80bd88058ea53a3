-- Keys and mouse over the open game. Each press is answered in its frame, but for what the player presses before he sees the place:
-- that does nothing, then or later. Only keys that still lead the hero count from then on.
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
local steering = require("play.steering")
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
-- Degrees in a second by which a running hero turns.
local TURN = 720
-- What is seen at the end of a way.
local MARK = math.tointeger(tables.parameter("clickGroundEffect"))

local controls = {}
-- How far the player leans a stick to the right and up, and whether he has just begun to.
local leanX, leanY, isLeaning = 0, 0, false
-- Degrees: where the hero runs while keys lead him, and where they point.
local heading, aim

local function isReady() return entities.getHero() ~= nil and not loadingScreen.coversScene() end

local function lead(degrees)
    heading = degrees
    hero.steer(math.sin(math.rad(degrees)), math.cos(math.rad(degrees)))
end

-- Where the keys point, also when he still runs round a bend to there.
local function roll()
    if hero.isSteered() then lead(aim) end
    if hero.roll() then task.stopFighting() end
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
    [key.R] = function() if riding.toggle() then task.stopFighting() end end,
    [key.E] = prompt.interact,
    [key.Tab] = task.selectNextFoe,
}

-- Who runs turns round a bend, however suddenly the keys change.
local function turnTo()
    if not heading then return aim end
    local way = (aim - heading + 180) % 360 - 180
    local most = TURN * Engine.Time.RealDelta
    return heading + math.max(-most, math.min(way, most))
end

local function stand()
    heading = nil
    hero.steer(0, 0)
end

-- Whether the player leads him anew, and not still.
local function takesLead()
    local isNew = isLeaning or keys.isMovePressed()
    isLeaning = false
    return isNew
end

local function isBusy() return task.isActive() or actions.isWaiting() or entities.getHero().state ~= entities.STANDING end

local function walk()
    local isNew = takesLead()
    local right, up = keys.getMoveDirection()
    right, up = right + leanX, up + leanY
    if right == 0 and up == 0 then
        stand()
        return
    end
    -- What he was sent to do meanwhile comes before keys that are only still held.
    if heading and not hero.isSteered() and not isNew and isBusy() then return end
    task.stop()
    steering.stop()
    actions.startSteering(isNew)
    local x, z = camera.getDirection(right, up)
    aim = math.deg(math.atan(x, z))
    lead(turnTo())
end

-- He arrives with the land before him, not the player.
events.listen(events.ENTITY_ADDED, function(id)
    if id ~= entities.heroId then return end
    heading = nil
    hero.turnTo(Engine.Camera.Main.Transform.EulerAngles.Y)
end)

local function goTo(entity)
    clickAssist.remember(entity)
    task.approach(entity)
end

-- Whose name the player has clicked, where the hero can do something with him.
local function findOwner(under) return under.named and task.isPossible(under.named) and under.named or nil end

-- Whose body he has clicked, and with whom the hero can do something. A click goes through all others. Of a name and a body the nearer
-- one is meant; but kites and stones are met in the air beside them, too, and don't come before a name.
local function findBody(under)
    local owner, eye = findOwner(under), Engine.Camera.Main.Transform.Position
    for _, entity in ipairs(under.entities) do
        if task.isPossible(entity) then
            local from = { x = eye.X, z = eye.Z }
            local isNamed = owner and (entity.kind == entities.DOODAD or
                entities.getDistance(from, owner) < entities.getDistance(from, entity))
            if isNamed then entity = owner end
            return target.isFoe(entity) and entity or clickAssist.findFoe() or entity
        end
    end
end

-- Whom he has clicked, or has hardly missed.
local function findMeant(under)
    local x, y, z = under.x, under.y, under.z
    return findBody(under) or findOwner(under) or clickAssist.findFoe(x, y, z) or items.findClicked(x, y, z) or target.findClicked(x, y, z)
end

-- Shows where he goes. For ground that nobody hides the client does so.
local function markWay(place) Kestrun.KxLuaWrapper.AddEffectToScene(MARK, place.x, place.y, place.z, 0, false) end

-- The player has clicked what lies there, as the module "clicks" tells it.
function controls.click(under)
    if not isReady() then return end
    local meant, gate, seen = findMeant(under), gates.findClicked(under.x, under.y, under.z), under.named or under.entities[1]
    if seen and seen ~= meant then target.lookAt(seen) end
    if meant then return goTo(meant) end
    -- A friend's name leads to her, as her sign does. Who fights means what lies behind it.
    if under.named and under.named == target.get() and friends.findMeetingPoint(under.named) then return friends.goTo(under.named) end
    local place = gate or under.isSky and horizon.findPosition(under.x, under.z) or under
    if gate then
        gates.explainBars()
    elseif place == under and under.isSky then
        return actions.refuse()
    elseif under.isSky or #under.entities > 0 then
        markWay(place)
    end
    task.walkTo(place.x, place.y, place.z)
    if place == under then steering.start() end
end

-- Each frame, also while a window lies beside the game.
function controls.handleClicks()
    if pointer.wasPressed() and not pointer.isOverWindow() and isReady() then controls.click(clicks.findTarget()) end
end

function controls.setStick(x, y)
    isLeaning = isLeaning or leanX == 0 and leanY == 0 and (x ~= 0 or y ~= 0)
    leanX, leanY = x, y
end

-- What a key does, also for whoever has none.
function controls.pressKey(code)
    local act = ACTIONS[code]
    if not act or not isReady() then return end
    entities.updateAllPositions()
    act()
end

-- Keys and fingers are needed elsewhere.
function controls.release()
    leanX, leanY = 0, 0
    stand()
    steering.stop()
end

events.listen(events.SCENE_CHANGE, controls.release)

-- Each frame in which no window lies over the game.
function controls.step()
    if not isReady() then return end
    walk()
    steering.step()
    for at = 0, input.PressedCount - 1 do controls.pressKey(input.GetPressed(at)) end
    drag.step()
    if input.Scroll.Y ~= 0 and not pointer.isOverWindow() then camera.zoom(input.Scroll.Y) end
end

return controls
