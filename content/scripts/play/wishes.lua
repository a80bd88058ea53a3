-- What a hero can't decide himself: the server grants it, or where one plays alone, the rules beside it.
local GET_UP = 308

local wishes = {}

if Kestrun.GlobalConstant.IS_NETWORK then
    -- After a defeat, at the shrine.
    function wishes.getUp() Kestrun.KxLuaCore.SendProto(GET_UP, "") end
else
    wishes.getUp = require("alone.defeats").getUp
end

return wishes
