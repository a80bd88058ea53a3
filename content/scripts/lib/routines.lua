-- Work that takes its time, written from top to bottom: it can wait for a moment, a frame or an event.
local events = require("events")

local routines = {}
local waiting = {}

local function resume(routine, ...)
    waiting[routine] = nil
    local fine, result = coroutine.resume(routine, ...)
    if not fine then Kestrun.KxLuaHelper.LogError(debug.traceback(routine, tostring(result))) end
end

-- Begins at once; what is given goes on to the work.
function routines.start(work, ...)
    local routine = coroutine.create(work)
    resume(routine, ...)
    return routine
end

function routines.stop(routine)
    waiting[routine] = nil
end

-- Within a routine: goes on after so many seconds, or in the next frame.
function routines.wait(seconds)
    if not coroutine.isyieldable() then error("only a routine can wait: begin one with routines.start", 2) end
    waiting[coroutine.running()] = Engine.Time.RealNow + (seconds or 0)
    return coroutine.yield()
end

-- Within a routine: goes on with the values of an event that is accepted, or with nothing after so many seconds. Of
-- several events, given as a list, the first one counts.
function routines.waitForEvent(ids, seconds, accepts)
    if type(ids) ~= "table" then ids = { ids } end
    local routine, listen = coroutine.running(), nil
    local function leave()
        for _, id in ipairs(ids) do events.removeListener(id, listen) end
    end
    function listen(...)
        -- Whoever was stopped waits for nothing.
        if not waiting[routine] then return leave() end
        if not accepts or accepts(...) then resume(routine, ...) end
    end
    for _, id in ipairs(ids) do events.listen(id, listen) end
    local values = table.pack(routines.wait(seconds))
    leave()
    return table.unpack(values, 1, values.n)
end

function routines.step()
    local now, due = Engine.Time.RealNow, {}
    for routine, time in pairs(waiting) do
        if time <= now then due[#due + 1] = routine end
    end
    for _, routine in ipairs(due) do
        if waiting[routine] then resume(routine) end
    end
end

return routines
