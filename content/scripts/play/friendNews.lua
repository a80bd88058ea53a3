-- Friends who come, go elsewhere, leave the game or are beaten. The server tells of those who matter to the player; while few play, of all.
local hint = require("hint")
local messages = require("messages")
local server = require("server")
local texts = require("texts")

server.listen("Went", function(told)
    local name, guest, own = texts.short(told.name), told.guest or "", Kestrun.KxLuaHelper.GetConnectParam().rolename
    if told.name == own then
        messages.add(texts.stays:format(texts.short(guest)))
    elseif guest == own and texts.leaves[told.place] then
        -- He has sat behind her, and stands there all of a sudden.
        hint.showImportant(texts.leaves[told.place]:format(name))
    elseif texts.went[told.place] then
        messages.addTalk(texts.went[told.place]:format(name), "went " .. name)
    end
end)

server.listen("Fell", function(told)
    local name = texts.short(told.name)
    messages.add(texts.fell:format(name), nil, "fell " .. name)
end)

server.listen("Won", function(told) messages.add(texts.won:format(texts.short(told.name))) end)
