-- The connection is lost, or the server has put the player out: he chooses how to go on.
local Question = require("ui.question")
local session = require("session")
local texts = require("texts")

-- Why a server puts somebody out: his hero plays elsewhere. He doesn't come back by himself, or both would put each other out.
local ELSEWHERE = 1

local lost = {}
-- Of the question that waits for its answer.
local reason

local function answer(act)
    return function()
        reason = nil
        act()
    end
end

function lost.isAsked() return reason ~= nil end

function lost.ask(why)
    reason = why
    if why == ELSEWHERE then
        Question:open(texts.elsewhere, {
            yes = texts.toLogin, no = texts.quitGame, confirmed = answer(session.returnToLogin), refused = answer(Engine.App.Quit),
        })
    else
        Question:open(texts.lost, {
            yes = texts.reconnect, no = texts.toLogin,
            confirmed = answer(Kestrun.KxLuaHelper.Reconnect), refused = answer(session.returnToLogin),
        })
    end
end

-- Where another place has opened meanwhile, and taken all windows away.
function lost.askAgain()
    if reason then lost.ask(reason) end
end

return lost
