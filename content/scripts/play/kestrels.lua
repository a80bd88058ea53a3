-- Lets kestrels fly in circles above their owners, and follow them there.
local entities = require("entities")
local events = require("events")

local wrapper = Kestrun.KxLuaWrapper

events.listen(events.ENTITY_ADDED, function(id)
    if entities.all[id].kind ~= entities.PET then return end
    -- The motions that replace standing and running.
    wrapper.RoleMotion(id, entities.STANDING, "circle", "")
    wrapper.RoleMotion(id, entities.RUNNING, "follow", "")
    -- The kestrel is already standing, so its motion must be started.
    wrapper.PlayMotion(id, "circle", "")
end)
