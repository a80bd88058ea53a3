-- Kestrels wait on a circle over their masters, and follow them there.
local entities = require("entities")
local events = require("events")

local wrapper = Kestrun.KxLuaWrapper

events.listen(events.ENTITY_ADDED, function(id)
    if entities.all[id].kind ~= entities.PET then return end
    wrapper.RoleMotion(id, entities.STANDING, "circle", "")
    wrapper.RoleMotion(id, entities.RUNNING, "follow", "")
    -- It stands there already.
    wrapper.PlayMotion(id, "circle", "")
end)
