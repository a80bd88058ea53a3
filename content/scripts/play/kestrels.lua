-- Kestrels wait on a circle over their masters, and follow them there.
local beings = require("beings")
local events = require("events")

local wrapper = Kestrun.KxLuaWrapper

events.listen(events.BEING_CAME, function(id)
    if beings.all[id].kind ~= beings.PET then return end
    wrapper.RoleMotion(id, beings.STANDS, "circle", "")
    wrapper.RoleMotion(id, beings.RUNS, "follow", "")
    -- It stands there already.
    wrapper.PlayMotion(id, "circle", "")
end)
