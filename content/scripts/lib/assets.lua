-- Loads assets for routines. If the file that contains an asset isn't open yet, the routine waits until it is.
local events = require("events")
local routines = require("routines")

-- Seconds until an asset is requested again, because the client may have dropped the first request.
local RETRY_TIME = 10

local assets = {}
local lastRequest = 0
-- The last request that failed. If no file contains the asset, the client reports that while LoadResource is still running.
local failedRequest
events.listen(events.RESOURCE_MISSING, function(request) failedRequest = request end)

-- Returns an asset by its path, or nil if it can't be read. Waits as long as necessary.
function assets.load(path, class)
    lastRequest = lastRequest + 1
    local ownRequest = lastRequest
    local function isOwn(request) return request == ownRequest end
    local keepsInCache = true
    while true do
        failedRequest = nil
        local asset = Kestrun.KxLuaHelper.LoadResource(path, class, keepsInCache, ownRequest)
        if asset then return asset end
        local hasAnswer = isOwn(failedRequest) or
            routines.waitForEvent({ events.RESOURCE_LOADED, events.RESOURCE_MISSING }, RETRY_TIME, isOwn) ~= nil
        -- Now the file is open, or no file contains the asset. Without an answer, the asset must be requested again.
        if hasAnswer then return Kestrun.KxLuaHelper.LoadResource(path, class) end
    end
end

return assets
