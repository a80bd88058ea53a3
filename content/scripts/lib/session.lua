-- Knows whether the player is logged in. The scripts are restarted with each login, so what the next session must know is stored among the
-- preferences.

local events = require("events")

-- The keys of preferences: the last session was interrupted, and the next session continues with the list of heroes.
local WAS_LOST, TO_HEROES = "session_lost", "to_heroes"

local prefs = Engine.Prefs
local session = {}
local isLoggedIn = false

function session.begin() isLoggedIn = true end

-- Called when the player wants to leave, or when the login has failed.
function session.finish() isLoggedIn = false end

function session.returnToLogin()
    session.finish()
    events.raise(events.LEAVING_GAME)
    Kestrun.KxLuaHelper.Relogin()
end

-- Restarts the session, and then opens the list of heroes without stopping at the login window.
function session.returnToHeroes()
    prefs.Set(TO_HEROES, 1)
    session.returnToLogin()
end

-- Called when the scripts end. If the player is still logged in, the session was interrupted.
function session.stop()
    if isLoggedIn then prefs.Set(WAS_LOST, 1) end
end

-- Returns whether a preference exists, and removes it.
local function takeFlag(key)
    local isSet = prefs.Has(key)
    prefs.Remove(key)
    return isSet
end

-- Returns whether the last session was interrupted. This is true only once.
function session.takeWasLost() return takeFlag(WAS_LOST) end

-- Returns whether the last session ended with session.returnToHeroes. This is true only once.
function session.takeReturnToHeroes() return takeFlag(TO_HEROES) end

-- Returns whether a test case of the client runs. It needs a hero, so all windows before the game confirm themselves.
function session.isTestCase() return Kestrun.GlobalConstant.START_CASE ~= "" end

return session
