-- Assets whose file may still have to be opened. For routines, since that takes a moment.
local events = require("events")
local routines = require("routines")

local PATIENCE = 10

local assets = {}
local lastId = 0

-- An asset by its path, or nil when it can't be read.
function assets.load(path, class)
    lastId = lastId + 1
    local own = lastId
    local asset = Kestrun.KxLuaHelper.LoadResource(path, class, true, own)
    if asset then return asset end
    routines.event({ events.RESOURCE_LOADED, events.RESOURCE_MISSING }, PATIENCE, function(id) return id == own end)
    return Kestrun.KxLuaHelper.LoadResource(path, class)
end

return assets
