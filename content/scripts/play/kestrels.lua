-- Kestrels wait on a circle over their masters, and follow them there.
local beings = require("beings")
local events = require("events")

local wrapper = Kestrun.KxLuaWrapper
local STANDS, RUNS = 1, 2

events.listen(events.BEING_CAME, function(id)
    if beings.all[id].kind ~= beings.PET then return end
    wrapper.RoleMotion(id, STANDS, "circle", "")
    wrapper.RoleMotion(id, RUNS, "follow", "")
    -- It stands there already.
    wrapper.PlayMotion(id, "circle", "")
end)
