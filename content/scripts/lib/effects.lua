-- Plays effects from the table "effect".
local effects = {}
-- The number of the last effect at a position. Each gets a new one, because the client would move a running effect with the same number.
local lastNumber = 0

-- Plays an effect at a position. Returns the ID by which the client can stop it.
function effects.play(effect, x, y, z)
    lastNumber = lastNumber + 1
    local waitsForFile = true
    return Kestrun.KxLuaWrapper.AddEffectToScene(effect, x, y, z, lastNumber, waitsForFile)
end

-- Plays an effect on an entity. Its row in the table says on which part of the entity. Returns the ID by which the client can stop it.
function effects.playOn(entityId, effect)
    local whereTableSays = 0
    return Kestrun.KxLuaWrapper.AddEffectToEntity(entityId, effect, whereTableSays)
end

return effects
