-- Sends requests to web servers. Only routines can use this module, because all functions wait for the reply. They return its text, or
-- nil if there is no reply in time.
local events = require("events")
local routines = require("routines")

-- In seconds.
local DEFAULT_TIMEOUT = 15

local http = {}
local lastId = 0

local function send(timeout, operation, ...)
    lastId = lastId + 1
    local ownId = lastId
    operation(ownId, ...)
    local _, text = routines.waitForEvent(events.HTTP_RESPONSE, timeout, function(id) return id == ownId end)
    return text
end

-- Sends a GET request. The timeout in seconds is optional.
function http.get(url, timeout)
    return send(timeout or DEFAULT_TIMEOUT, Kestrun.KxLuaHelper.HttpGet, url)
end

-- Sends a POST request with a table of texts as form data.
function http.post(url, fields)
    return send(DEFAULT_TIMEOUT, Kestrun.KxLuaHelper.HttpPost, url, fields)
end

return http
