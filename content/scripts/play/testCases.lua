-- What the client's test cases need from scripts.
local monsters = require("offline.monsters")
local entities = require("entities")
local camera = require("play.camera")
local events = require("events")

-- The row of the monsters that test cases create. No server controls them.
local TEST_MONSTER = 1004101

events.listen(events.ENTITY_ADDED, function(id)
    local entity = entities.all[id]
    if entity.kind == entities.MONSTER and entity.row == TEST_MONSTER then monsters.add(entity) end
end)
events.listen(events.STOP_MIND, function(id)
    monsters.remove(id)
    Kestrun.KxLuaWrapper.RoleStop(id)
end)

events.listen(events.TRIAL_CAMERA, camera.inspect)
