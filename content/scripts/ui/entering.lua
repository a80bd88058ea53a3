-- The way from the heroes into the valley. The client makes a hero of a new name on the way.
local events = require("events")
local heroes = require("heroes")
local session = require("session")
local smoothness = require("play.smoothness")
local sounds = require("sounds")
local texts = require("texts")
local waiting = require("ui.waiting")

local entering = {}

-- Shows in the window why the hero can't come in. When he can, a picture covers the way, and the windows go.
function entering.listen(window)
    local function complain(code)
        waiting.hide()
        window:complain(texts.message(code))
    end
    window:on(events.ENTER_REFUSED, complain)
    window:on(events.ERROR_CODE, function(code)
        if not smoothness.hears(code) then complain(code) end
    end)
end

function entering.start(window, name, prof)
    local helper = Kestrun.KxLuaHelper
    local connection = helper.GetConnectParam()
    connection.rolename, connection.prof = name, prof
    helper.SetConnectParam(connection)
    heroes.enter(name, prof)
    window:complain("")
    sounds.play("confirm")
    waiting.show(texts.entering, session.toLogin)
    helper.DoSchemeEnterGame()
end

return entering
