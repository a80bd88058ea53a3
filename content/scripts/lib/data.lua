-- Passes records from the client to other modules. A record contains values by name, and belongs to one of the kinds below.
--
--     data.listen(data.ENTITY, function(record) print(record.id, record.hp) end)
local events = require("events")

local data = { PLACE = 1, HERO = 2, ENTITY = 4, HERO_BUFFS = 5, POSITION = 6, FORWARD = 7 }

local listeners = {}
-- The client writes its next record into the first table. While listeners read that one, they may cause another record, which
-- then needs the spare table.
local record, spareRecord = {}, {}

-- Returns the empty table into which the client writes the next record. The client calls this function by name.
function GetOnDataTable()
    for name in pairs(record) do record[name] = nil end
    return record
end

-- Calls a listener for each new record of a kind. The record is only valid until the listener returns.
function data.listen(kind, listener)
    listeners[kind] = listeners[kind] or {}
    table.insert(listeners[kind], listener)
end

-- Sends the record that the client has just written to all listeners of its kind.
function data.raise(kind)
    local current = record
    -- Until the listeners have read this record, the client writes into the spare table. If that is already in use, it needs a new one.
    record, spareRecord = spareRecord or {}, nil
    for _, listener in ipairs(listeners[kind] or {}) do events.tryCall(listener, current) end
    -- Now the client can use this table again, and the other one is spare.
    record, spareRecord = current, record
end

return data
