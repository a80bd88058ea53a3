-- Effects that play at a place. The client takes one that still plays to the next place if both have the same number: each gets its own.
local effects = {}
local last = 0

-- By the rows of the table "effect". Gives its id, by which the client ends it.
function effects.play(effect, x, y, z)
    last = last + 1
    return Kestrun.KxLuaWrapper.AddEffectToScene(effect, x, y, z, last, true)
end

return effects
