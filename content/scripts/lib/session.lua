-- Whether the player is logged in, and left by himself. The scripts start anew with every login, so what the next ones are
-- to know stands among the preferences.
local LOST = "session_lost"

local prefs = Engine.Prefs
local session = {}
local isOpen = false

function session.begin() isOpen = true end

-- The player wants to go, or has never been in.
function session.leave() isOpen = false end

-- The scripts end. Who was still logged in has been thrown out.
function session.stop()
    if isOpen then prefs.Set(LOST, 1) end
end

-- True once after a session that ended by itself.
function session.wasLost()
    local wasLost = prefs.Has(LOST)
    prefs.Remove(LOST)
    return wasLost
end

return session
