-- Assets whose file may still have to be opened. For routines, since that takes a moment.
local events = require("events")
local routines = require("routines")

-- Seconds until it asks again, as what it waits for may have been given up meanwhile.
local PATIENCE = 10

local assets = {}
local lastId = 0

-- An asset by its path, however long that takes, or nil when it can't be read.
function assets.load(path, class)
    lastId = lastId + 1
    local own = lastId
    repeat
        local asset = Kestrun.KxLuaHelper.LoadResource(path, class, true, own)
        if asset then return asset end
    until routines.event({ events.RESOURCE_LOADED, events.RESOURCE_MISSING }, PATIENCE, function(id) return id == own end)
    return Kestrun.KxLuaHelper.LoadResource(path, class)
end

return assets
