-- Assets whose file may still have to be opened. For routines, since that takes a moment.
local events = require("events")
local routines = require("routines")

-- Seconds until it asks again, as what it waits for may have been given up meanwhile.
local PATIENCE = 10

local assets = {}
local lastId = 0
-- What can't be read, as the client told last. Of what no bundle has it tells at once, before anybody waits.
local missing
events.listen(events.RESOURCE_MISSING, function(id) missing = id end)

-- An asset by its path, however long that takes, or nil when it can't be read.
function assets.load(path, class)
    lastId = lastId + 1
    local own = lastId
    local function isOwn(id) return id == own end
    repeat
        missing = nil
        local asset = Kestrun.KxLuaHelper.LoadResource(path, class, true, own)
        if asset then return asset end
    until isOwn(missing) or routines.waitForEvent({ events.RESOURCE_LOADED, events.RESOURCE_MISSING }, PATIENCE, isOwn)
    return Kestrun.KxLuaHelper.LoadResource(path, class)
end

return assets
