-- Leaves the game, after the player has confirmed it.
local Question = require("ui.question")
local texts = require("texts")

local quit = {}

function quit.ask() Question:open(texts.quit, { yes = texts.quitYes, confirmed = Engine.App.Quit }) end

-- Lets the channel ask the player, if it has a window for that. Otherwise the game asks.
function quit.start()
    local channelAsks = Kestrun.KxLuaPlatform.IsShowGameExitWindow()
    if not channelAsks then quit.ask() end
end

return quit
