-- Finds the foe whom a click has missed because the foe has moved on. This counts if the player clicks the same
-- position again and again, or if the click was near a foe whom the hero fights.
local entities = require("entities")
local clicks = require("clicks")
local design = require("design")
local pointer = require("pointer")
local target = require("play.target")

-- Seconds from one click to the next, and units of the design between them, within which the second click repeats the
-- first one.
local REPEAT_TIME, REPEAT_DISTANCE = 1, 40
-- For a foe whom the hero fights, in metres: from the feet to the middle, from there to the line of the click, and from
-- the foe to the clicked ground.
local MIDDLE_HEIGHT, MAX_MISS, MAX_GROUND_DISTANCE = 0.7, 1.4, 1.8

local clickAssist = {}
-- The entity that the player has clicked last, when, and where on the screen.
local lastEntity, lastTime, lastPosition = nil, 0, nil

local function isAtLastPosition()
    local position = pointer.getPosition()
    local x, y = position.X - lastPosition.X, position.Y - lastPosition.Y
    return math.sqrt(x ^ 2 + y ^ 2) < REPEAT_DISTANCE * Engine.Screen.Width / design.getWidth()
end

-- Remembers that the player has clicked an entity.
function clickAssist.remember(entity) lastEntity, lastTime, lastPosition = entity, Engine.Time.RealNow, pointer.getPosition() end

-- Returns the foe for whom the current click is probably meant, or nil. The arguments are the clicked position on the
-- ground. Without them, only repeated clicks count.
function clickAssist.findFoe(x, y, z)
    if lastEntity then
        local isGone = entities.all[lastEntity.id] ~= lastEntity or lastEntity.isDead
        if isGone or not target.isFoe(lastEntity) then lastEntity = nil end
    end
    if lastEntity and Engine.Time.RealNow < lastTime + REPEAT_TIME and isAtLastPosition() then return lastEntity end

    -- The target can also be a person. But an opponent is always a foe, because the hero has just fought with it.
    local foe = target.get()
    if not x or not foe or not target.isOpponent(foe) then return nil end
    entities.updatePosition(foe)
    if entities.getDistance(foe, { x = x, z = z }) > MAX_GROUND_DISTANCE then return nil end
    return clicks.passesNear(x, y, z, foe.x, foe.y + MIDDLE_HEIGHT, foe.z, MAX_MISS) and foe or nil
end

return clickAssist
