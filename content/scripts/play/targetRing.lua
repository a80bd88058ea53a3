-- A ring at the feet of the foe who is the hero's target. Guardians have none.
local effects = require("effects")
local entities = require("entities")
local target = require("play.target")

-- The row of the effect.
local RING_EFFECT = 46

local targetRing = {}
-- The entity that has the ring, and the ID of the effect.
local marked, effectId

-- Runs in each frame.
function targetRing.step()
    local entity = target.get()
    if entity and (not target.isFoe(entity) or entities.isGuardian(entity)) then entity = nil end
    if entity == marked then return end
    if marked then Kestrun.KxLuaWrapper.RemoveEffectToEntity(marked.id, effectId) end
    marked = entity
    if entity then effectId = effects.playOn(entity.id, RING_EFFECT) end
end

return targetRing
