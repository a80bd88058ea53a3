-- What the client has told of the world last: "levelId" and "dungeonId" of the place, and the values of whoever it spoke
-- of. It writes them here itself.
local data = {}

function GetOnDataTable() return data end

return data
