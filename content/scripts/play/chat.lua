-- What players say to one another.
local beings = require("beings")
local messages = require("messages")
local texts = require("texts")

local chat = {}

-- Players write what they like, but no markup.
local function plain(text) return (text:gsub("<", "‹")) end

function chat.hear(name, text)
    messages.add(texts.said:format(plain(name), plain(text)))
end

function chat.say(text)
    chat.hear(beings.hero().name, text)
end

return chat
