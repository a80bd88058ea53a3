-- A soft ring lies at the feet of the foe whom the player has in view. Whoever guards a place needs none.
local beings = require("beings")
local target = require("play.target")

local wrapper = Kestrun.KxLuaWrapper
local RING, AT_FEET = 46, 0

local mark = {}
-- Who has it, and which effect it is.
local marked, ring

-- Each frame.
function mark.step()
    local being = target.get()
    if being and (not target.isFoe(being) or beings.isGuardian(being)) then being = nil end
    if being == marked then return end
    if marked then wrapper.RemoveEffectToEntity(marked.id, ring) end
    marked = being
    if being then ring = wrapper.AddEffectToEntity(being.id, RING, AT_FEET) end
end

return mark
