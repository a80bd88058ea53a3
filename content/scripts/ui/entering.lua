-- The way from the heroes into the valley. The client makes a hero of a new name on the way.
local events = require("events")
local texts = require("texts")
local waiting = require("ui.waiting")

local CHAIN = "EnterGame"

local entering = {}

-- Shows in the window why the server refuses.
function entering.listen(window)
    window:on(events.ENTER_REFUSED, function(code)
        waiting.hide()
        window:write("panel/problem", texts.message(code))
    end)
    window:on(events.STEP_DONE, function(_, step)
        if step == CHAIN then
            waiting.hide()
            window:write("panel/problem", texts.noValley:format(window.hero))
        end
    end)
end

function entering.start(window, name, prof)
    local helper = Kestrun.KxLuaHelper
    local connection = helper.GetConnectParam()
    connection.rolename, connection.prof = name, prof
    helper.SetConnectParam(connection)
    window.hero = name
    window:write("panel/problem", "")
    waiting.show(texts.entering)
    helper.DoSchemeEnterGame()
end

return entering
