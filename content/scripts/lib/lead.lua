-- Leads somebody whom the client simulates: on foot, and against a foe.
local beings = require("beings")

local wrapper = Kestrun.KxLuaWrapper
-- Metres that an aim may move before it is another way.
local SAME_WAY = 0.7
-- Metres that nobody sees, and by which nobody sets out.
local HERE = 0.01
-- Seconds within which a skill begins that was asked for. It rests from then on, and whoever asks too early waits for nothing.
local BEGINS = 0.2

local lead = {}

function lead.isStriking(being) return being.state == beings.STRIKES end

-- To a place or somebody, at his own speed or so many metres a second.
function lead.walk(being, to, speed)
    -- Somebody may have stepped before him.
    if beings.distance(being, to) < HERE then
        being.way = nil
        if being.state == beings.RUNS then wrapper.RoleStop(being.id) end
        return
    end
    local way = being.way
    if way and way.speed == speed and beings.distance(way, to) < SAME_WAY and being.state ~= beings.STANDS then return end
    being.way = { x = to.x, z = to.z, speed = speed }
    if speed then wrapper.RoleSpeed(being.id, speed) end
    wrapper.RoleMove(being.id, to.x, to.y, to.z, 0, false)
end

-- Tells when he can use the skill again.
function lead.strike(being, skill, foe)
    being.way = nil
    wrapper.RoleStop(being.id)
    wrapper.RoleSkill(being.id, skill.id, foe.x - being.x, 0, foe.z - being.z, 1, foe.id, false)
    return Engine.Time.ExactNow + BEGINS + skill.rests
end

return lead
