-- What the central server tells before the login: the servers to choose from, and a notice. The client has fetched both.
local cjson = require("cjson")
local http = require("http")

-- Seconds that a player who wants to go on waits for an answer that may change nothing.
local SHORT_PATIENCE = 2
local FOLDER = "/Downloaded/"
local STATES = { smooth = true, busy = true, full = true, closed = true }
-- What a server can't do without, and of which type it is.
local MEMBERS = {
    id = "string", name = "table", loginServer = "string", loginServerPort = "number", logicServer = "string",
    logicServerPort = "number",
}

local central = {}

local function log(...) Kestrun.KxLuaHelper.LogError((...):format(select(2, ...))) end

local function decode(text, name)
    local fine, content = pcall(cjson.decode, text)
    if fine and type(content) == "table" then return content end
    if text ~= "" then log("the file %s can't be read: %s", name, tostring(content)) end
end

local function read(name)
    return decode(Kestrun.KxLuaHelper.ReadText(Engine.App.PersistentPath .. FOLDER .. name), name) or {}
end

local function findFault(server)
    if type(server) ~= "table" then return "it is no server" end
    for member, kind in pairs(MEMBERS) do
        if type(server[member]) ~= kind then return ("its \"%s\" is no %s"):format(member, kind) end
    end
    return not STATES[server.state] and "its state is unknown" or nil
end

-- One wrong entry keeps nobody from the others.
local function choose(all)
    local good = {}
    for place, server in ipairs(all) do
        local fault = findFault(server)
        if fault then log("entry %d of the server list is left out: %s", place, fault) else good[#good + 1] = server end
    end
    return good
end

-- Each with id, name, state ("smooth", "busy", "full" or "closed") and the addresses of its two doors.
function central.getServers()
    return choose(read("server.json"))
end

-- Within a routine: the same as of this moment, or nil when the central server doesn't answer.
function central.fetchServers()
    local platform = Kestrun.KxLuaPlatform
    local text = http.get(("%sstatic/server/%s.json"):format(platform.GetServerKey(), platform.GetChannelKey()))
    local all = text and decode(text, "server.json")
    return all and choose(all)
end

-- Within a routine: whether there is a newer version than the one with which the game has begun.
function central.hasUpdate()
    local platform = Kestrun.KxLuaPlatform
    local text = http.get(("%sstatic/md5/%s.json"):format(platform.GetServerKey(), platform.GetChannelKey()), SHORT_PATIENCE)
    local info = text and decode(text, "md5.json")
    return info ~= nil and (tonumber(info.resource_version) or 0) > Kestrun.KxLuaHelper.GetResVersion()
end

-- With title and text, or nil.
function central.getNotice()
    local notice = read("notice.json")
    return type(notice.text) == "table" and type(notice.title) == "table" and notice or nil
end

return central
