-- Messages about friends who come, go to another place, leave the game, are defeated or win. The server only reports
-- players who matter to this one. While few players are online, it reports all of them.
local helping = require("play.helping")
local hint = require("hint")
local messages = require("messages")
local place = require("place")
local server = require("server")
local texts = require("texts")

-- A player went to another place. "guest" is the passenger who had to stay behind, if there was one. The server only
-- reports the player's own hero if there was.
server.listen("Went", function(event)
    local name, passenger = texts.short(event.name), event.guest or ""
    local ownName = Kestrun.KxLuaHelper.GetConnectParam().rolename
    if event.name == ownName then
        messages.add(texts.passengerStays:format(texts.short(passenger)))
    elseif passenger == ownName and texts.driverLeft[event.place] then
        -- The player suddenly stands there without a horse, and must know why.
        hint.showImportant(texts.driverLeft[event.place]:format(name))
    elseif texts.friendLeft[event.place] then
        -- Players who have left the game can't read any messages.
        local shownName = event.place == place.NONE and name or messages.getLink(name)
        messages.addTalk(texts.friendLeft[event.place]:format(shownName), "went " .. name)
    end
end)

server.listen("Fell", function(event)
    local name = texts.short(event.name)
    local seconds = nil
    messages.add(texts.friendDefeated:format(name), seconds, helping.getDefeatTopic(name))
end)

server.listen("Won", function(event) messages.add(texts.playerWon:format(texts.short(event.name))) end)
