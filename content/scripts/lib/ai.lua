-- Leads somebody whom the client simulates: on foot, and against a foe.
local entities = require("entities")

local wrapper = Kestrun.KxLuaWrapper
-- Metres that an aim may move before it is another way.
local SAME_WAY = 0.7
-- Metres that nobody sees, and by which nobody sets out.
local HERE = 0.01
-- Seconds within which a skill begins that was asked for. It rests from then on, and whoever asks too early waits for nothing.
local BEGINS = 0.2

local ai = {}

function ai.isAttacking(entity) return entity.state == entities.ATTACKING end

-- To a place or somebody, at his own speed or so many metres a second.
function ai.walkTo(entity, to, speed)
    -- Somebody may have stepped before him.
    if entities.getDistance(entity, to) < HERE then
        entity.way = nil
        if entity.state == entities.RUNNING then wrapper.RoleStop(entity.id) end
        return
    end
    local way = entity.way
    if way and way.speed == speed and entities.getDistance(way, to) < SAME_WAY and entity.state ~= entities.STANDING then return end
    entity.way = { x = to.x, z = to.z, speed = speed }
    if speed then wrapper.RoleSpeed(entity.id, speed) end
    wrapper.RoleMove(entity.id, to.x, to.y, to.z, 0, false)
end

-- Tells when he can use the skill again.
function ai.attack(entity, skill, foe)
    entity.way = nil
    wrapper.RoleStop(entity.id)
    wrapper.RoleSkill(entity.id, skill.id, foe.x - entity.x, 0, foe.z - entity.z, 1, foe.id, false)
    return Engine.Time.ExactNow + BEGINS + skill.rests
end

return ai
