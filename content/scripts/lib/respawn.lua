-- Returns a function that revives the player's hero at the shrine of the place. It replies to the request "getUp" where scripts
-- decide about the hero's health instead of the server.
local entities = require("entities")
local place = require("place")

local wrapper = Kestrun.KxLuaWrapper

return function()
    local shrine = Kestrun.ConfigHelper.GetMap(place.id).revivePos[0]
    wrapper.UpdateEntityProp(entities.heroId, "isSoul", 0)
    wrapper.RoleRevive(entities.heroId)
    wrapper.RolePosition(entities.heroId, shrine[0], shrine[1], shrine[2])
    return {}
end
