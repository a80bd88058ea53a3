-- Requests to web servers, for routines: each gives the answer's text, or nil when none came.
local events = require("events")
local routines = require("routines")

local PATIENCE = 15

local http = {}
local lastId = 0

local function ask(patience, send, ...)
    lastId = lastId + 1
    local own = lastId
    send(own, ...)
    local _, text = routines.waitForEvent(events.HTTP_RESPONSE, patience, function(id) return id == own end)
    return text
end

-- For so many seconds, or for as long as a player waits.
function http.get(url, patience)
    return ask(patience or PATIENCE, Kestrun.KxLuaHelper.HttpGet, url)
end

-- Sends a table of texts as a form.
function http.post(url, fields)
    return ask(PATIENCE, Kestrun.KxLuaHelper.HttpPost, url, fields)
end

return http
