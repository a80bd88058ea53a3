-- Plays effects at a position. Each gets a number of its own, because the client would move a running effect with the same number.
local effects = {}
local lastNumber = 0

-- Plays an effect from the table "effect". Returns the ID by which the client can stop it.
function effects.play(effect, x, y, z)
    lastNumber = lastNumber + 1
    return Kestrun.KxLuaWrapper.AddEffectToScene(effect, x, y, z, lastNumber, true)
end

return effects
