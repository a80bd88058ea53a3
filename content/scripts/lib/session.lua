-- Whether the player is logged in, and left by himself. The scripts start anew with every login, so what the next ones are
-- to know stands among the preferences.
local LOST, TO_HEROES = "session_lost", "to_heroes"

local prefs = Engine.Prefs
local session = {}
local isOpen = false

function session.begin() isOpen = true end

-- The player wants to go, or has never been in.
function session.finish() isOpen = false end

function session.returnToLogin()
    session.finish()
    Kestrun.KxLuaHelper.Relogin()
end

-- Ends the session, and goes on to the heroes in the next one.
function session.returnToHeroes()
    prefs.Set(TO_HEROES, 1)
    session.returnToLogin()
end

-- The scripts end. Who was still logged in has been thrown out.
function session.stop()
    if isOpen then prefs.Set(LOST, 1) end
end

local function take(mark)
    local stands = prefs.Has(mark)
    prefs.Remove(mark)
    return stands
end

-- True once after a session that ended by itself.
function session.takeWasLost() return take(LOST) end

-- A test case waits for the hero, so the player goes on with what he had last, or with new things.
function session.isTestCase() return Kestrun.GlobalConstant.START_CASE ~= "" end

-- True once for a player who only wants to see his heroes again.
function session.takeReturnToHeroes() return take(TO_HEROES) end

return session
