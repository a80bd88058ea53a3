-- Controls entities that the client simulates, such as monsters in single-player mode: lets them walk and attack.
local entities = require("entities")

local wrapper = Kestrun.KxLuaWrapper
-- If the target has moved by fewer metres than this, the entity keeps its current path.
local PATH_TOLERANCE = 0.7
-- An entity that is nearer than this to its target has arrived. The unit is a metre.
local ARRIVAL_DISTANCE = 0.01
-- The greatest delay in seconds between the request for a skill and its start. The cooldown begins with the start.
local MAX_START_DELAY = 0.2

local ai = {}

function ai.isAttacking(entity) return entity.state == entities.ATTACKING end

-- Lets an entity walk to a position or to another entity. The speed in metres per second is optional. Can be called in each frame.
function ai.walkTo(entity, target, speed)
    if entities.getDistance(entity, target) < ARRIVAL_DISTANCE then
        entity.destination = nil
        -- The entity can still be running towards an older target.
        if entity.state == entities.RUNNING then wrapper.RoleStop(entity.id) end
        return
    end

    local current = entity.destination
    local isSamePath = current and current.speed == speed and entities.getDistance(current, target) < PATH_TOLERANCE
    if isSamePath and entity.state ~= entities.STANDING then return end

    entity.destination = { x = target.x, z = target.z, speed = speed }
    if speed then wrapper.RoleSpeed(entity.id, speed) end
    local unusedSpeed, ignoresObstacles = 0, false
    wrapper.RoleMove(entity.id, target.x, target.y, target.z, unusedSpeed, ignoresObstacles)
end

-- Lets an entity use a skill on a foe. Returns the time at which it can certainly use the skill again.
function ai.attack(entity, skill, foe)
    entity.destination = nil
    wrapper.RoleStop(entity.id)
    local skillLevel, continuesChain = 1, false
    wrapper.RoleSkill(entity.id, skill.id, foe.x - entity.x, 0, foe.z - entity.z, skillLevel, foe.id, continuesChain)
    return Engine.Time.ExactNow + MAX_START_DELAY + skill.cooldown
end

return ai
