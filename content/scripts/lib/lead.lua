-- Leads somebody whom the client simulates: on foot, and against a foe.
local beings = require("beings")

local wrapper = Kestrun.KxLuaWrapper
local STANDS, STRIKES = 1, 3
-- Metres that an aim may move before it is another way.
local SAME_WAY = 0.7

local lead = {}
-- Where everybody goes, by id.
local ways = {}

function lead.isStriking(being) return being.state == STRIKES end

function lead.walk(being, to)
    local way = ways[being.id]
    if way and beings.distance(way, to) < SAME_WAY and being.state ~= STANDS then return end
    ways[being.id] = { x = to.x, z = to.z }
    wrapper.RoleMove(being.id, to.x, to.y, to.z, 0, false)
end

function lead.stop(being)
    if not ways[being.id] then return end
    ways[being.id] = nil
    wrapper.RoleStop(being.id)
end

function lead.strike(being, skill, foe)
    lead.stop(being)
    wrapper.RoleSkill(being.id, skill.id, foe.x - being.x, 0, foe.z - being.z, 1, foe.id, false)
end

return lead
