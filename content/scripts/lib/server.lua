-- Sends requests to the server, and receives its events. Their schemas are in resources/Proto.
--
--     server.request("touch", { eid = flower.id }, function(reply) end)
--     server.listen("Said", function(event) print(event.name, event.text) end)
--
-- In single-player mode there is no server, and in some places the client decides. The scripts that take the server's place register their
-- replies here, and raise the events themselves. The callers above don't notice a difference.
--
--     server.handle("touch", function(request) return {} end)
--     server.raise("Said", { name = "Odo", text = "Hello!" })
local base64 = require("base64")
local cjson = require("cjson")
local core = require("sproto.core")
local events = require("events")
local schema = require("schema")

local SCHEMA_FILES = { "common", "aoimsg", "pushmsg", "defmsg", "player", "push", "scene" }
-- The error code of a request that nobody handles in single-player mode.
local NOT_NOW = 306

local server = {}
-- The compiled schemas.
local compiledTypes
-- The names of the events that the client passes to the scripts, by their numbers. The server reads the same file. A number that isn't in
-- the file gets the value false.
local eventNames
-- The requests that wait for their reply, by the client's number for them ("session"). Each has the type of its reply, and a function
-- "onReply" or nil.
local waiting = {}
local listeners, handlers = {}, {}

local function readText(path) return Kestrun.KxLuaHelper.LoadResource(path, Engine.TextAsset).Text end

local function getTypes()
    if not compiledTypes then
        local texts = {}
        for index, file in ipairs(SCHEMA_FILES) do texts[index] = readText("Proto/" .. file .. ".txt") end
        compiledTypes = core.newproto(schema.compile(table.concat(texts)))
    end
    return compiledTypes
end

local function finishRequest(reply, onReply)
    if onReply then events.tryCall(onReply, reply) end
    if (reply.retcode or 0) ~= 0 then events.raise(events.ERROR_CODE, reply.retcode) end
end

-- Sends a request with a table of arguments. "onReply" is optional and gets the reply. The reply's "retcode" is 0 or nil if the request has
-- succeeded. Otherwise the player also sees a message.
function server.request(name, arguments, onReply)
    local handler = handlers[name]
    if handler or not Kestrun.GlobalConstant.IS_NETWORK then
        local reply = handler and handler(arguments or {}) or { retcode = NOT_NOW }
        finishRequest(reply, onReply)
        return
    end
    local tag, requestType, replyType = core.protocol(getTypes(), name)
    local body = requestType and core.pack(core.encode(requestType, arguments or {})) or ""
    local session = Kestrun.KxLuaCore.SendProto(tag, base64.encode(body))
    -- The session is 0 if the request couldn't be sent.
    if session ~= 0 then waiting[session] = { type = replyType, onReply = onReply } end
end

-- Called by the client for each reply.
function Kestrun.KxLuaCore.onProto(session, body)
    local request = waiting[session]
    waiting[session] = nil
    if not request then return end
    local reply = core.decode(request.type, core.unpack(base64.decode(body)))
    finishRequest(reply, request.onReply)
end

function server.listen(event, listener)
    listeners[event] = listeners[event] or {}
    table.insert(listeners[event], listener)
end

-- Calls all listeners of an event, as if the server had sent it.
function server.raise(event, record)
    for _, listener in ipairs(listeners[event] or {}) do events.tryCall(listener, record) end
end

-- Returns the name of an event, or false if its number is unknown. Logs that only once for each number.
local function getEventName(number)
    if not eventNames then
        eventNames = {}
        for name, code in pairs(cjson.decode(readText("Config/told.txt"))) do eventNames[code] = name end
    end
    if eventNames[number] == nil then
        eventNames[number] = false
        Kestrun.KxLuaHelper.LogError(("the server has sent an event with the unknown number %d"):format(number))
    end
    return eventNames[number]
end

-- Called by the client for each event. Unlike replies, events aren't packed.
function Kestrun.KxLuaCore.onPush(number, text)
    local name = getEventName(number)
    if not name then return end
    local record = core.decode(core.querytype(getTypes(), name), base64.decode(text))
    server.raise(name, record)
end

-- Sets the function that replies to a request instead of the server. It gets the arguments, and returns the reply.
function server.handle(name, handler) handlers[name] = handler end

return server
