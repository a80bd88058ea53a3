-- The way from the heroes to where the chosen one was last. The client makes a hero of a new name on the way.
local events = require("events")
local heroes = require("heroes")
local session = require("session")
local sounds = require("sounds")
local texts = require("texts")
local waiting = require("ui.waiting")

local entering = {}
local shown

local function complain(code)
    waiting.hide()
    shown:complain(texts.message(code))
end

-- Shows in the window why the hero can't come in. When he can, a picture covers the way, and the windows go.
function entering.listen(window)
    shown = window
    window:on(events.ENTER_REFUSED, complain)
end

-- Whether such a window is there to tell of an error.
function entering.hears(code)
    local isOpen = shown ~= nil and shown.object ~= nil
    if isOpen then complain(code) end
    return isOpen
end

function entering.start(window, name, prof)
    local helper = Kestrun.KxLuaHelper
    local connection = helper.GetConnectParam()
    connection.rolename, connection.prof = name, prof
    helper.SetConnectParam(connection)
    heroes.select(name, prof)
    window:complain("")
    sounds.play("confirm")
    waiting.show(texts.entering, session.returnToLogin)
    helper.DoSchemeEnterGame()
end

return entering
