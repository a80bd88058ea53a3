-- Runs functions that take longer than a frame. They are written from top to bottom, and can wait for some time, for the next frame or
-- for an event:
--
--     routines.start(function()
--         routines.wait(2)
--         sounds.play("click")
--     end)
local events = require("events")

local routines = {}
-- The time at which each waiting routine continues.
local continueTimes = {}
-- The routines that continue in this frame. It is only used by routines.step, and is kept so that no frame needs a new table.
local due = {}

local function resume(routine, ...)
    continueTimes[routine] = nil
    local hasSucceeded, problem = coroutine.resume(routine, ...)
    if not hasSucceeded then Kestrun.KxLuaHelper.LogError(debug.traceback(routine, tostring(problem))) end
end

-- Starts a function as a routine, with these arguments. It runs at once until it waits for the first time. Returns the routine.
function routines.start(work, ...)
    local routine = coroutine.create(work)
    resume(routine, ...)
    return routine
end

-- Stops a routine that is waiting.
function routines.stop(routine)
    continueTimes[routine] = nil
end

-- Waits for a time in seconds, or until the next frame if there is no argument. Only for routines.
function routines.wait(seconds)
    if not coroutine.isyieldable() then error("only a routine can wait: begin one with routines.start", 2) end
    continueTimes[coroutine.running()] = Engine.Time.RealNow + (seconds or 0)
    return coroutine.yield()
end

-- Waits for an event, or for the first of several events in a list. Only for routines. Returns the event's values, or nothing if there was
-- no such event within the given seconds. "accept" is optional: it gets the values, and returns false for events to ignore.
function routines.waitForEvent(ids, seconds, accept)
    if type(ids) ~= "table" then ids = { ids } end
    local routine, onEvent = coroutine.running(), nil
    local function stopListening()
        for _, id in ipairs(ids) do events.removeListener(id, onEvent) end
    end
    function onEvent(...)
        local isWaiting = continueTimes[routine] ~= nil
        if not isWaiting then
            -- "routines.stop" has stopped the routine, so it never reaches the end of this function.
            stopListening()
        elseif not accept or accept(...) then
            resume(routine, ...)
        end
    end
    for _, id in ipairs(ids) do events.listen(id, onEvent) end
    -- Either "onEvent" resumes the routine with the event's values, or "routines.step" does so without values when the time is over.
    local values = table.pack(routines.wait(seconds))
    stopListening()
    return table.unpack(values, 1, values.n)
end

-- Continues all routines whose time has come. Called in each frame.
function routines.step()
    local now, count = Engine.Time.RealNow, 0
    for routine, time in pairs(continueTimes) do
        if time <= now then
            count = count + 1
            due[count] = routine
        end
    end
    for index = 1, count do
        local routine = due[index]
        due[index] = nil
        -- An earlier routine may have stopped this one.
        if continueTimes[routine] then resume(routine) end
    end
end

return routines
