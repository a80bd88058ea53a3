-- Requests to web servers, for routines: each gives the answer's text, or nil when none came.
local events = require("events")
local routines = require("routines")

local PATIENCE = 15

local http = {}
local lastId = 0

local function ask(send, ...)
    lastId = lastId + 1
    local own = lastId
    send(own, ...)
    local _, text = routines.event(events.HTTP_RESPONSE, PATIENCE, function(id) return id == own end)
    return text
end

function http.get(url)
    return ask(Kestrun.KxLuaHelper.HttpGet, url)
end

-- Sends a table of texts as a form.
function http.post(url, fields)
    return ask(Kestrun.KxLuaHelper.HttpPost, url, fields)
end

return http
