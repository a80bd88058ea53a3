-- The way out of the game. The player is asked first: by the channel, where that has words of its own.
local Question = require("ui.question")
local texts = require("texts")

local farewell = {}

function farewell.ask() Question:open(texts.quit, { yes = texts.quitYes, confirmed = Engine.App.Quit }) end

function farewell.start()
    if not Kestrun.KxLuaPlatform.IsShowGameExitWindow() then farewell.ask() end
end

return farewell
