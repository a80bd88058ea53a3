-- Reads what the central server offers before the login: the list of game servers, and a notice with news. The client has already
-- downloaded both files.
local cjson = require("cjson")
local http = require("http")

-- Seconds that the login waits to find out whether there is an update. Usually there is none.
local UPDATE_TIMEOUT = 2
local FOLDER = "/Downloaded/"
local STATES = { smooth = true, busy = true, full = true, closed = true }
-- The fields that each server must have, and their types.
local SERVER_FIELDS = {
    id = "string", name = "table", loginServer = "string", loginServerPort = "number", logicServer = "string",
    logicServerPort = "number",
}

local central = {}

local function logError(pattern, ...) Kestrun.KxLuaHelper.LogError(pattern:format(...)) end

-- Returns the table in a JSON text, or nil if the text is wrong or empty.
local function decode(text, fileName)
    local isValid, content = pcall(cjson.decode, text)
    if isValid and type(content) == "table" then return content end
    if text ~= "" then logError("the file %s can't be read: %s", fileName, tostring(content)) end
end

local function readFile(name)
    return decode(Kestrun.KxLuaHelper.ReadText(Engine.App.PersistentPath .. FOLDER .. name), name) or {}
end

-- Returns what is wrong with an entry of the server list, or nil if it is valid.
local function findFault(server)
    if type(server) ~= "table" then return "it is no server" end
    for field, fieldType in pairs(SERVER_FIELDS) do
        if type(server[field]) ~= fieldType then return ("its \"%s\" is no %s"):format(field, fieldType) end
    end
    return not STATES[server.state] and "its state is unknown" or nil
end

-- Returns the valid entries. One wrong entry doesn't make the other servers unavailable.
local function selectValid(servers)
    local valid = {}
    for index, server in ipairs(servers) do
        local fault = findFault(server)
        if fault then
            logError("entry %d of the server list is left out: %s", index, fault)
        else
            valid[#valid + 1] = server
        end
    end
    return valid
end

-- Returns the servers that the client has downloaded. Each has an ID, a name, a state ("smooth", "busy", "full" or "closed"), and
-- the addresses of its login server and its logic server.
function central.getServers()
    return selectValid(readFile("server.json"))
end

-- Requests the current servers. Returns nil if the central server doesn't answer. Only routines can call this.
function central.fetchServers()
    local platform = Kestrun.KxLuaPlatform
    local text = http.get(("%sstatic/server/%s.json"):format(platform.GetServerKey(), platform.GetChannelKey()))
    local servers = text and decode(text, "server.json")
    return servers and selectValid(servers)
end

-- Requests the current version. Returns whether it is newer than the running one. Only routines can call this.
function central.hasUpdate()
    local platform = Kestrun.KxLuaPlatform
    local address = ("%sstatic/md5/%s.json"):format(platform.GetServerKey(), platform.GetChannelKey())
    local text = http.get(address, UPDATE_TIMEOUT)
    local info = text and decode(text, "md5.json")
    return info ~= nil and (tonumber(info.resource_version) or 0) > Kestrun.KxLuaHelper.GetResVersion()
end

-- Returns the notice with its title and text in each language, or nil if there is none.
function central.getNotice()
    local notice = readFile("notice.json")
    local isComplete = type(notice.text) == "table" and type(notice.title) == "table"
    return isComplete and notice or nil
end

return central
