-- Lists among the preferences. One that isn't there, or can't be read, is empty.
local cjson = require("cjson")

local prefs = Engine.Prefs
local saved = {}

function saved.get(key)
    local fine, list = pcall(cjson.decode, prefs.GetText(key))
    return fine and type(list) == "table" and list or {}
end

function saved.set(key, list) prefs.Set(key, cjson.encode(list)) end

return saved
