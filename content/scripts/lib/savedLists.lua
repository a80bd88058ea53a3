-- Stores lists among the preferences, as JSON. A list that was never stored is empty.
local cjson = require("cjson")
local events = require("events")
local texts = require("texts")

local prefs = Engine.Prefs
local savedLists = {}

-- Moves a text that can't be read to another key, so that it isn't lost: perhaps somebody can repair it.
local function moveAside(key, text)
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
    local isValid, list = pcall(cjson.decode, text)
    if isValid and type(list) == "table" then return list end
    moveAside(key, text)
    return {}
end

function savedLists.set(key, list) prefs.Set(key, cjson.encode(list)) end

return savedLists
