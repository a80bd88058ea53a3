-- What test cases ask of the scripts.
local beasts = require("alone.beasts")
local beings = require("beings")
local camera = require("play.camera")
local events = require("events")

-- The row of their own beasts, which no server leads.
local BEAST = 1004101

events.listen(events.BEING_CAME, function(id)
    local being = beings.all[id]
    if being.kind == beings.MONSTER and being.row == BEAST then beasts.enter(being) end
end)
events.listen(events.STOP_MIND, function(id)
    beasts.leave(id)
    Kestrun.KxLuaWrapper.RoleStop(id)
end)

events.listen(events.TRIAL_CAMERA, camera.inspect)
