-- What the client tells of the world: records of values by name, each of one kind.
--
--     data.listen(data.ENTITY, function(record) print(record.id, record.hp) end)
local events = require("events")

local data = { PLACE = 1, HERO = 2, ENTITY = 4, HERO_BUFFS = 5, POSITION = 6, FORWARD = 7 }

local listeners = {}
-- The client writes its next record into the first. What a listener does may bring one on while others have still to hear of this.
local record, spare = {}, {}

function GetOnDataTable()
    for name in pairs(record) do record[name] = nil end
    return record
end

-- The record is only good until the listener returns.
function data.listen(kind, listener)
    listeners[kind] = listeners[kind] or {}
    table.insert(listeners[kind], listener)
end

function data.raise(kind)
    local told = record
    record, spare = spare or {}, nil
    for _, listener in ipairs(listeners[kind] or {}) do events.tryCall(listener, told) end
    record, spare = told, record
end

return data
