-- What players say to one another.
local messages = require("messages")
local server = require("server")
local texts = require("texts")

local chat = {}

-- Players write what they like, but no markup, and in one line.
local function plain(text) return (text:gsub("<", "‹"):gsub("%c", " ")) end

function chat.say(text) server.ask("say", { text = text }) end

-- Whoever has said it hears it too.
server.listen("Said", function(said)
    messages.add(texts.said:format(plain(said.name), plain(said.text)))
end)

return chat
