-- Asks the player how to continue when the connection is lost, or when the server has ended it.
local Question = require("ui.question")
local session = require("session")
local texts = require("texts")

-- The server's reason if the hero is played in another window now. The client doesn't offer to reconnect then, because the two windows
-- would interrupt each other again and again.
local PLAYED_ELSEWHERE = 1

local connectionLost = {}
-- The reason for the current question, or nil if the player has answered.
local currentReason

local function answer(action)
    return function()
        currentReason = nil
        action()
    end
end

function connectionLost.isAsking() return currentReason ~= nil end

function connectionLost.ask(reason)
    currentReason = reason
    if reason == PLAYED_ELSEWHERE then
        Question:open(texts.elsewhere, {
            yes = texts.toLogin,
            no = texts.quitGame,
            confirmed = answer(session.returnToLogin),
            refused = answer(Engine.App.Quit),
        })
    else
        Question:open(texts.lost, {
            yes = texts.reconnect,
            no = texts.toLogin,
            confirmed = answer(Kestrun.KxLuaHelper.Reconnect),
            refused = answer(session.returnToLogin),
        })
    end
end

-- Opens the question again if it wasn't answered. Called when a new scene has closed all windows.
function connectionLost.askAgain()
    if currentReason then connectionLost.ask(currentReason) end
end

return connectionLost
