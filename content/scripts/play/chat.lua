-- What players say to one another. Whoever clicks a name in it answers that player alone.
local entities = require("entities")
local friends = require("play.friends")
local messages = require("messages")
local place = require("place")
local server = require("server")
local texts = require("texts")

local NAME, LINK = "<color=#A9CDF4>%s</color>", "<a color=#A9CDF4 data=%s>%s</a>"

local chat = {}

local function isElsewhere(said) return said.place and (said.place ~= place.id or place.isSinglePlayer) end

-- To all who play, or to one of them by his name, wherever they are. A function hears the reply.
function chat.say(text, to, answered) server.request("say", { text = text, to = to }, answered) end

-- Whoever has said it hears it too.
server.listen("Said", function(said)
    local isOwn, isToAll = said.eid == entities.heroId, (said.to or "") == ""
    local form = isToAll and texts.said or isOwn and texts.saidTo or texts.saidToYou
    local name = texts.short(isOwn and not isToAll and said.to or said.name)
    name = isOwn and isToAll and NAME:format(name) or LINK:format(name, name)
    if not isOwn and isElsewhere(said) and texts.places[said.place] then name = texts.from:format(name, texts.places[said.place]) end
    messages.addTalk(form:format(name, texts.short(said.text)))
    -- What anybody says to all in a crowd is no reason to come back to the game.
    if not isOwn and (not isToAll or friends.all[said.eid]) then Engine.Screen.CallPlayer() end
end)

return chat
