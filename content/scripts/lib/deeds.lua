-- What each of the player's heroes has done once, as far as people speak of it later. It stands among the preferences, by account and name.
local prefs = Engine.Prefs

local function key(deed)
    local who = Kestrun.KxLuaHelper.GetConnectParam()
    return ("deed_%s_%s_%s"):format(deed, Kestrun.GlobalConstant.IS_NETWORK and who.user or "", who.rolename)
end

local deeds = {
    -- He has ridden his own horse, and shown Odo what the Old Cairn had.
    RODE = "rode", TOLD = "told",
}

function deeds.has(deed) return prefs.Has(key(deed)) end

function deeds.add(deed)
    if not deeds.has(deed) then prefs.Set(key(deed), 1) end
end

return deeds
