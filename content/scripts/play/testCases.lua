-- What test cases ask of the scripts.
local beasts = require("offline.monsters")
local entities = require("entities")
local camera = require("play.camera")
local events = require("events")

-- The row of their own beasts, which no server leads.
local BEAST = 1004101

events.listen(events.ENTITY_ADDED, function(id)
    local entity = entities.all[id]
    if entity.kind == entities.MONSTER and entity.row == BEAST then beasts.enter(entity) end
end)
events.listen(events.STOP_MIND, function(id)
    beasts.leave(id)
    Kestrun.KxLuaWrapper.RoleStop(id)
end)

events.listen(events.TRIAL_CAMERA, camera.inspect)
