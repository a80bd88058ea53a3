-- A soft ring lies at the feet of the foe whom the player has in view. Whoever guards a place needs none.
local entities = require("entities")
local target = require("play.target")

local wrapper = Kestrun.KxLuaWrapper
local RING, AT_FEET = 46, 0

local targetRing = {}
-- Who has it, and which effect it is.
local marked, ring

-- Each frame.
function targetRing.step()
    local entity = target.get()
    if entity and (not target.isFoe(entity) or entities.isGuardian(entity)) then entity = nil end
    if entity == marked then return end
    if marked then wrapper.RemoveEffectToEntity(marked.id, ring) end
    marked = entity
    if entity then ring = wrapper.AddEffectToEntity(entity.id, RING, AT_FEET) end
end

return targetRing
