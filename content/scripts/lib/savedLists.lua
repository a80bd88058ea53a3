-- Lists among the preferences. One that isn't there is empty.
local cjson = require("cjson")
local events = require("events")
local texts = require("texts")

local prefs = Engine.Prefs
local savedLists = {}

-- Somebody may yet read it, so nothing takes its place.
local function putAside(key, text)
    local number = 1
    while prefs.Has(key .. "_broken" .. number) do number = number + 1 end
    prefs.Set(key .. "_broken" .. number, text)
    prefs.Remove(key)
    Kestrun.KxLuaHelper.LogError(("the preference %s can't be read, and is %s_broken%d now"):format(key, key, number))
    events.raise(events.SHOW_MESSAGE, texts.notRead)
end

function savedLists.get(key)
    local text = prefs.GetText(key)
    if text == "" then return {} end
    local fine, list = pcall(cjson.decode, text)
    if fine and type(list) == "table" then return list end
    putAside(key, text)
    return {}
end

function savedLists.set(key, list) prefs.Set(key, cjson.encode(list)) end

return savedLists
