-- What the central server tells before the login: the servers to choose from, and a notice. The client has fetched both.
local cjson = require("cjson")

local FOLDER = "/Downloaded/"

local central = {}

local function read(name)
    local text = Kestrun.KxLuaHelper.ReadText(Engine.App.PersistentPath .. FOLDER .. name)
    local fine, content = pcall(cjson.decode, text)
    if fine and type(content) == "table" then return content end
    if text ~= "" then Kestrun.KxLuaHelper.LogError(("the file %s can't be read: %s"):format(name, tostring(content))) end
    return {}
end

-- Each with id, name, state ("smooth", "busy", "full" or "closed") and the addresses of its two doors.
function central.servers()
    return read("server.json")
end

-- With title and text, or nil.
function central.notice()
    local notice = read("notice.json")
    return notice.text and notice or nil
end

return central
