-- Shows what players write to each other, and sends what the player writes.
local entities = require("entities")
local friends = require("play.friends")
local messages = require("messages")
local place = require("place")
local server = require("server")
local texts = require("texts")

-- The player's own name. Other names are links.
local NAME = "<color=#A9CDF4>%s</color>"

local chat = {}

-- Sends a text to all players, or to one player by name. "onReply" is called with the server's reply.
function chat.say(text, receiver, onReply) server.request("say", { text = text, to = receiver }, onReply) end

local function isElsewhere(message) return message.place and (message.place ~= place.id or place.isSinglePlayer) end

-- Returns the name in front of a message. For a message that the player has sent to a single player, it is the
-- receiver's.
local function formatName(message, isOwn, isToAll)
    if isOwn and isToAll then return NAME:format(texts.short(message.name)) end
    local name = texts.short(isOwn and message.to or message.name)
    local link = messages.getLink(name)
    if isOwn or not isElsewhere(message) or not texts.places[message.place] then return link end
    return texts.nameAndPlace:format(link, texts.places[message.place])
end

-- The server also sends this event to the player who wrote the message.
server.listen("Said", function(message)
    local isOwn, isToAll = message.eid == entities.heroId, (message.to or "") == ""
    local format = texts.saidToYou
    if isToAll then
        format = texts.said
    elseif isOwn then
        format = texts.saidTo
    end
    messages.addTalk(format:format(formatName(message, isOwn, isToAll), texts.short(message.text)))
    -- A message to all players only calls the player back to the game if a friend wrote it.
    local isForPlayer = not isToAll or friends.all[message.eid]
    if not isOwn and isForPlayer then Engine.Screen.CallPlayer() end
end)

return chat
