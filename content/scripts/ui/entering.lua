-- The way from the heroes into the valley. The client makes a hero of a new name on the way.
local events = require("events")
local hint = require("ui.hint")
local sounds = require("sounds")
local texts = require("texts")
local waiting = require("ui.waiting")

local CHAIN = "EnterGame"

local entering = {}

-- Shows in the window why the server refuses. "entered" is called when the hero is in the game, but there is no valley.
function entering.listen(window, entered)
    window:on(events.ENTER_REFUSED, function(code)
        waiting.hide()
        window:complain(texts.message(code))
    end)
    window:on(events.STEP_DONE, function(_, step)
        if step ~= CHAIN then return end
        waiting.hide()
        sounds.play("confirm")
        hint.show(texts.noValley:format(window.hero))
        if entered then entered() end
    end)
end

function entering.start(window, name, prof)
    local helper = Kestrun.KxLuaHelper
    local connection = helper.GetConnectParam()
    connection.rolename, connection.prof = name, prof
    helper.SetConnectParam(connection)
    window.hero = name
    window:complain("")
    waiting.show(texts.entering)
    helper.DoSchemeEnterGame()
end

return entering
