-- The foe whom the player has in view is seen: what stands before him fades, and a soft ring lies at his feet. Whoever guards a place
-- needs none.
local beings = require("beings")
local cairn = require("hollow.cairn")
local target = require("play.target")

local wrapper = Kestrun.KxLuaWrapper
local RING, AT_FEET = 46, 0

local mark = {}
-- Who has it, and which effect it is; and whom the client keeps in sight.
local marked, ring, seen

-- Each frame.
function mark.step()
    local being = target.get()
    if being and not target.isFoe(being) then being = nil end
    local foe = cairn.foe() or being
    if foe ~= seen then wrapper.KeepInSight(foe and foe.id or 0) end
    seen = foe
    if being and beings.isGuardian(being) then being = nil end
    if being == marked then return end
    if marked then wrapper.RemoveEffectToEntity(marked.id, ring) end
    marked = being
    if being then ring = wrapper.AddEffectToEntity(being.id, RING, AT_FEET) end
end

return mark
