-- The Lua part of the connection between C# code and scripts. Only this file raises Lua errors. C# functions return
-- FAILED and a message instead, because a raised error would skip C# code that is still running.
local FAILED, findMember, release, loadModule, isNull, report, getItems = ...

-- How a member is used: the values of the C# enum MemberUse.
local GETTER, SETTER, METHOD = 0, 1, 2
local error, type, rawget, rawset = error, type, rawget, rawset

-- Raises an error at the position where a script has called the current function.
local function fail(problem)
    error(problem, 3)
end

-- Returns the results of a C# function, or raises its error.
local function check(value, ...)
    if value == FAILED then fail((...)) end
    return value, ...
end

-- For each number of arguments, the function that creates a wrapper.
local wrappers = {}

-- Returns the function with which scripts call a C# function (a wrapper). Most C# functions take a fixed number of
-- arguments, the arity, and return at most one result. Passing these arguments by name takes half the time that "..."
-- takes.
local function wrap(call, arity)
    if not arity then
        return function(...) return check(call(...)) end
    end
    local wrapper = wrappers[arity]
    if not wrapper then
        local names = {}
        for i = 1, arity do names[i] = "a" .. i end
        local list = table.concat(names, ", ")
        wrapper = load(([[
            local FAILED, fail, call = ...
            return function(%s)
                local value, problem = call(%s)
                if value == FAILED then fail(problem) end
                return value
            end]]):format(list, list), "=client")
        wrappers[arity] = wrapper
    end
    return wrapper(FAILED, fail, call)
end

-- Returns the functions that read and write the members of a class, either on its objects or on the class itself, and
-- one that finds a method. Each member is looked up when it is first used.
local function createAccessors(class, name, onObjects)
    local getters, setters, methods = {}, {}, {}

    -- Looks up a member and stores its function in one of the tables. Returns false if there is no such member.
    local function find(key)
        local use, call, arity = findMember(class, key, onObjects)
        if use == FAILED then error(call, 3) end
        if use == METHOD then methods[key] = wrap(call, arity) end
        if use == GETTER then getters[key] = call end
        return use ~= nil
    end

    local function index(object, key)
        local get = getters[key]
        if get then
            local value, problem = get(object)
            if value == FAILED then fail(problem) end
            return value
        end
        local method = methods[key]
        if method then return method end
        if type(key) ~= "string" then
            if not methods.get_Item then find("get_Item") end
            local getItem = methods.get_Item
            if getItem then return getItem(object, key) end
        elseif find(key) then
            return index(object, key)
        end
        error(("%s has no member '%s'"):format(name, tostring(key)), 2)
    end

    local function newindex(object, key, value)
        local set = setters[key]
        if not set then
            if type(key) ~= "string" then
                if not methods.set_Item then find("set_Item") end
                local setItem = methods.set_Item
                if setItem then return setItem(object, key, value) end
            else
                local use, call = findMember(class, "=" .. key, onObjects)
                if use == SETTER then
                    set = call
                    setters[key] = set
                end
            end
            if not set then error(("%s has no member '%s' that can be set"):format(name, tostring(key)), 2) end
        end
        local result, problem = set(object, value)
        if result == FAILED then fail(problem) end
    end

    local function findMethod(key)
        if not methods[key] then find(key) end
        return methods[key]
    end

    return index, newindex, findMethod
end

-- For each event of a Lua metatable, the C# member that handles it.
local OPERATORS = {
    __add = "op_Addition", __sub = "op_Subtraction", __mul = "op_Multiply", __div = "op_Division",
    __unm = "op_UnaryNegation", __eq = "op_Equality", __lt = "op_LessThan", __le = "op_LessThanOrEqual",
    __len = "get_Count", __tostring = "ToString", __call = "Invoke",
}

-- Creates the metatable for the objects of a class.
local function createMetatable(class, name, isValue)
    local meta = { __name = name, __metatable = false }
    if not isValue then meta.__gc = release end
    local findMethod
    meta.__index, meta.__newindex, findMethod = createAccessors(class, name, true)
    for event, operator in pairs(OPERATORS) do
        meta[event] = findMethod(operator)
    end
    if meta.__len then
        function meta.__pairs(list)
            local items, problem = getItems(list)
            -- The script has called this function through "pairs", so its position is one level higher.
            if items == FAILED then error(("%s: its items can't be read: %s"):format(name, problem), 3) end
            local i, count = -1, #list
            if items then
                -- The table contains each key followed by its value.
                return function()
                    i = i + 2
                    return items[i], items[i + 1]
                end
            end
            -- This is a list. Its first index is 0.
            return function()
                i = i + 1
                if i < count then return i, list[i] end
            end
        end
    end
    return meta
end

-- Creates the table that scripts use as the class. It has the constructor, the static members, and the methods of the
-- class's objects, which take the object as the first argument.
local function createClassTable(class, name)
    local index, newindex, findMethod = createAccessors(class, name, false)
    return setmetatable({ __class = class }, {
        __index = index,
        __newindex = newindex,
        __name = name,
        __tostring = function() return name end,
        __call = function(_, ...)
            local construct = findMethod(".ctor")
            if not construct then error(name .. " can't be created by scripts", 2) end
            return construct(...)
        end,
    })
end

-- Lets a table raise an error for a name that doesn't exist. Otherwise a misspelt class or constant would be nil and
-- cause an error somewhere else. To check whether a name exists, use rawget.
local function refuseUnknownNames(names, title)
    return setmetatable(names, {
        __index = function(_, key) error(("there is no '%s.%s'"):format(title, tostring(key)), 2) end,
    })
end

-- Stores a class, or the constants of an enum, under its full name, such as "Kestrun.KxLuaHelper".
local function export(name, class, constants)
    local exported = constants and refuseUnknownNames(constants, name) or createClassTable(class, name or "module")
    -- A module has no name here. The script that requires it receives it as a result.
    if not name then return exported end

    -- Create a table for each part of the namespace, and store the class in the last one.
    local namespace, title = _G, nil
    for part in name:gmatch("([^.]+)%.") do
        title = title and title .. "." .. part or part
        local inner = rawget(namespace, part)
        if not inner then
            inner = refuseUnknownNames({}, title)
            rawset(namespace, part, inner)
        end
        namespace = inner
    end
    rawset(namespace, name:match("[^.]+$"), exported)
end

-- Scripts can only require modules that the client provides, not other files on this machine.
package.searchers[2] = function(name)
    local chunk, problem = loadModule(name)
    if chunk then return chunk, name end
    if problem then error(("module '%s' can't be loaded:\n\t%s"):format(name, problem), 0) end
    return ("\n\tno script '%s'"):format(name)
end
package.searchers[3], package.searchers[4] = nil, nil

-- luacheck: globals IsNull setmetatable
IsNull = isNull

local function traceback(problem)
    -- Leave out the calls inside this file.
    local text = debug.traceback(tostring(problem), 2):gsub("\n\tclient:%d+: in [^\n]*", "")
    return (text:gsub("\n\t%[C%]: in function 'error'", ""):gsub("\n\t%[C%]: in upvalue 'call'", "")
        :gsub("\n\t%(%.%.%.tail calls%.%.%.%)", ""))
end

-- Lua may run a script's finalizer at any time, even while C# code is running that an error would skip. So errors in
-- finalizers are caught and reported.
local plainSetmetatable = setmetatable
-- The finalizers that already report their errors.
local guarded = plainSetmetatable({}, { __mode = "k" })

function setmetatable(table, meta)
    local finalize = type(meta) == "table" and rawget(meta, "__gc")
    if type(finalize) == "function" and not guarded[finalize] then
        local function guard(object)
            local isSuccess, problem = xpcall(finalize, traceback, object)
            if not isSuccess then report(problem) end
        end
        guarded[guard] = true
        meta.__gc = guard
    end
    return plainSetmetatable(table, meta)
end

local function assign(table, key, value)
    table[key] = value
end

return traceback, assign, createMetatable, export
