-- Reads the schemas of messages, which client and server share, and compiles them for the codec.
local lpeg = require("lpeg")

-- The codec's own numbers for plain values.
local PLAIN = { integer = 0, boolean = 1, string = 2 }

local P, R, S, C, Cc, Cg, Ct, V = lpeg.P, lpeg.R, lpeg.S, lpeg.C, lpeg.Cc, lpeg.Cg, lpeg.Ct, lpeg.V
local space = (S(" \t\r\n") + P("#") * (1 - P("\n")) ^ 0) ^ 0
local name = C((R("az", "AZ", "09") + "_") ^ 1) * space
local number = R("09") ^ 1 / tonumber * space
local function sign(text) return P(text) * space end

local grammar = P({
    space * Ct((V("type") + V("protocol")) ^ 0) * -1,
    type = Ct(sign(".") * Cg(name, "type") * V("fields")),
    protocol = Ct(Cg(name, "protocol") * Cg(number, "tag") * sign("{") * V("part") ^ 0 * sign("}")),
    part = C(P("request") + "response") * space * V("fields"),
    fields = Ct(sign("{") * V("field") ^ 0 * sign("}")),
    field = Ct(Cg(name, "name") * Cg(number, "tag") * sign(":") * Cg(sign("*") * Cc(1), "array") ^ -1 * Cg(name, "type")),
})

-- A record as the codec reads it: its numbers in front, everything longer behind.
local function record(values, last)
    local head, rest, skipped = {}, {}, 0
    for tag = 0, last do
        local value = values[tag]
        if not value then
            skipped = skipped + 1
        else
            if skipped > 0 then head[#head + 1] = string.pack("<I2", skipped * 2 - 1) end
            skipped = 0
            local isNumber = math.type(value) == "integer"
            head[#head + 1] = string.pack("<I2", isNumber and (value + 1) * 2 or 0)
            if not isNumber then rest[#rest + 1] = string.pack("<s4", value) end
        end
    end
    return string.pack("<I2", #head) .. table.concat(head) .. table.concat(rest)
end

local function list(items, write)
    local all = {}
    for place, item in ipairs(items) do all[place] = string.pack("<s4", write(item)) end
    return table.concat(all)
end

local schema = {}

-- Makes of a schema's text what the codec's "newproto" takes.
function schema.compile(text)
    local types, numbers, protocols = {}, {}, {}
    local function add(typeName, fields)
        types[#types + 1] = { name = typeName, fields = fields }
        numbers[typeName] = #types - 1
        return #types - 1
    end
    for _, entry in ipairs(grammar:match(text) or error("a schema of messages can't be read")) do
        if entry.type then
            add(entry.type, entry[1])
        else
            for part = 1, #entry, 2 do entry[entry[part]] = add(entry.protocol .. "." .. entry[part], entry[part + 1]) end
            protocols[#protocols + 1] = entry
        end
    end
    local function field(own)
        local plain = PLAIN[own.type]
        return record({ [0] = own.name, plain, not plain and numbers[own.type], own.tag, own.array }, 4)
    end
    return record({
        [0] = list(types, function(own) return record({ [0] = own.name, list(own.fields, field) }, 1) end),
        list(protocols, function(own) return record({ [0] = own.protocol, own.tag, own.request, own.response }, 3) end),
    }, 1)
end

return schema
