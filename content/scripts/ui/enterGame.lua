-- Enters the game with a hero. If the name is new, the client creates the hero first.
local events = require("events")
local heroes = require("heroes")
local session = require("session")
local sounds = require("sounds")
local texts = require("texts")
local waiting = require("ui.waiting")

local enterGame = {}
local errorWindow

local function showError(code)
    waiting.hide()
    errorWindow:showProblem(texts.message(code))
end

-- Lets a window show why the hero can't enter the game.
function enterGame.showErrorsIn(window)
    errorWindow = window
    window:onEvent(events.ENTER_REFUSED, showError)
end

-- Shows an error code in that window. Returns false if the window isn't open.
function enterGame.tryShowError(code)
    local isOpen = errorWindow ~= nil and errorWindow.object ~= nil
    if isOpen then showError(code) end
    return isOpen
end

function enterGame.start(window, name, prof)
    local helper = Kestrun.KxLuaHelper
    local connection = helper.GetConnectParam()
    connection.rolename, connection.prof = name, prof
    helper.SetConnectParam(connection)
    heroes.select(name, prof)
    window:showProblem("")
    sounds.play("confirm")
    waiting.show(texts.entering, session.returnToLogin)
    helper.DoSchemeEnterGame()
end

return enterGame
