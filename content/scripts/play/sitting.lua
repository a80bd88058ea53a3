-- The hero's rest on the ground. Who sits has to get up before he does anything else.
local beings = require("beings")
local routines = require("routines")

local sitting = {}

function sitting.isOn()
    local own = beings.hero()
    return own ~= nil and own.state == beings.SITS
end

function sitting.stop() Kestrun.KxLuaWrapper.UpdateEntityProp(beings.heroId, "impart", 0) end

-- Does something as soon as he is on his feet.
function sitting.before(action)
    if not sitting.isOn() then
        action()
        return
    end
    sitting.stop()
    routines.start(function()
        while sitting.isOn() do routines.wait() end
        if beings.hero() then action() end
    end)
end

return sitting
