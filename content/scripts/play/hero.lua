-- What the player lets his hero do.
local beings = require("beings")
local events = require("events")

local wrapper = Kestrun.KxLuaWrapper
local hero = {}
-- Where he was last sent by stick.
local stickX, stickZ = 0, 0

-- In a direction on the ground, as long as it is told; (0, 0) stops him.
function hero.steer(x, z)
    if x == stickX and z == stickZ then return end
    stickX, stickZ = x, z
    wrapper.JoystickControl(x, 0, z)
end

function hero.isSteered() return stickX ~= 0 or stickZ ~= 0 end

function hero.walkTo(x, y, z)
    wrapper.RoleMove(beings.heroId, x, y, z, 0, false)
end

function hero.stop() wrapper.RoleStop(beings.heroId) end

-- Who plays alone comes on his mount, but begins on foot.
events.listen(events.BEING_CAME, function(id)
    if id == beings.heroId and not Kestrun.GlobalConstant.IS_NETWORK then wrapper.UpdateEntityProp(id, "rideId", 0) end
end)

return hero
