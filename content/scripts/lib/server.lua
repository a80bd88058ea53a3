-- Requests to the server, and what it tells the scripts. Their schemas lie in resources/Proto.
--
--     server.ask("touch", { eid = flower.id }, function(reply) end)
--     server.listen("Said", function(told) print(told.name, told.text) end)
--
-- Who plays alone has no server, and in some places the client decides. Whatever scripts answer in its place they register
-- here, and nobody else notices:
--
--     server.answer("touch", function(request) return {} end)
--     server.tell("Said", { name = "Odo", text = "Hello!" })
local base64 = require("base64")
local cjson = require("cjson")
local core = require("sproto.core")
local events = require("events")
local schema = require("schema")

local FILES = { "common", "aoimsg", "pushmsg", "defmsg", "player", "push", "scene" }
local NOT_NOW = 306

local server = {}
local types
-- Events that the client leaves to the scripts, by their numbers. The server reads the same file.
local told
-- By the sessions of their requests: the reply's type, and what waits for it.
local waiting = {}
local listeners, answers = {}, {}

local function read(file) return Kestrun.KxLuaHelper.LoadResource(file, Engine.TextAsset).Text end

local function messages()
    if not types then
        local text = {}
        for place, file in ipairs(FILES) do text[place] = read("Proto/" .. file .. ".txt") end
        types = core.newproto(schema.compile(table.concat(text)))
    end
    return types
end

local function finish(reply, answered)
    if answered then events.tryCall(answered, reply) end
    if (reply.retcode or 0) ~= 0 then events.raise(events.ERROR_CODE, reply.retcode) end
end

-- The reply's "retcode" is 0 when all went well; otherwise the player is told why.
function server.request(request, arguments, answered)
    local answer = answers[request]
    if answer or not Kestrun.GlobalConstant.IS_NETWORK then
        finish(answer and answer(arguments or {}) or { retcode = NOT_NOW }, answered)
        return
    end
    local tag, form, reply = core.protocol(messages(), request)
    local body = form and core.pack(core.encode(form, arguments or {})) or ""
    local session = Kestrun.KxLuaCore.SendProto(tag, base64.encode(body))
    if session ~= 0 then waiting[session] = { type = reply, answered = answered } end
end

function Kestrun.KxLuaCore.onProto(session, body)
    local request = waiting[session]
    waiting[session] = nil
    if request then finish(core.decode(request.type, core.unpack(base64.decode(body))), request.answered) end
end

function server.listen(event, listener)
    listeners[event] = listeners[event] or {}
    table.insert(listeners[event], listener)
end

function server.raise(event, record)
    for _, listener in ipairs(listeners[event] or {}) do events.tryCall(listener, record) end
end

local function nameOf(number)
    if not told then
        told = {}
        for name, code in pairs(cjson.decode(read("Config/told.txt"))) do told[code] = name end
    end
    if told[number] == nil then
        -- Once is enough.
        told[number] = false
        Kestrun.KxLuaHelper.LogError(("the server tells of something with the number %d, which nobody knows"):format(number))
    end
    return told[number]
end

function Kestrun.KxLuaCore.onPush(number, text)
    local event = nameOf(number)
    if event then server.raise(event, (core.decode(core.querytype(messages(), event), base64.decode(text)))) end
end

function server.handle(request, answer) answers[request] = answer end

return server
