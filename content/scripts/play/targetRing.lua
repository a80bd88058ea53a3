-- A ring at the feet of the foe who is the hero's target. Guardians have none.
local entities = require("entities")
local target = require("play.target")

local wrapper = Kestrun.KxLuaWrapper
-- The row of the effect, and where it plays.
local RING_EFFECT, AT_FEET = 46, 0

local targetRing = {}
-- The entity that has the ring, and the ID of the effect.
local marked, effectId

-- Runs in each frame.
function targetRing.step()
    local entity = target.get()
    if entity and (not target.isFoe(entity) or entities.isGuardian(entity)) then entity = nil end
    if entity == marked then return end
    if marked then wrapper.RemoveEffectToEntity(marked.id, effectId) end
    marked = entity
    if entity then effectId = wrapper.AddEffectToEntity(entity.id, RING_EFFECT, AT_FEET) end
end

return targetRing
