-- Reads the schemas of the messages that the client and the server exchange, and compiles them for the codec "sproto.core".
local lpeg = require("lpeg")

-- The codec's numbers for simple types.
local SIMPLE_TYPES = { integer = 0, boolean = 1, string = 2 }

-- A schema consists of types and protocols:
--
--     .Position { x 0 : integer  y 1 : integer }
--     say 101 { request { text 0 : string }  response { retcode 0 : integer } }
--
-- The following patterns read it. P matches a text, R a character in a range, S one of several characters, and V a rule of the grammar. C
-- returns the matched text, Cc a constant, Cg a field of a table, and Ct the table. "a * b" matches a and then b, "a + b" either of them,
-- "a ^ 0" any number of a, "a ^ 1" at least one, and "a ^ -1" at most one.
local P, R, S, C, Cc, Cg, Ct, V = lpeg.P, lpeg.R, lpeg.S, lpeg.C, lpeg.Cc, lpeg.Cg, lpeg.Ct, lpeg.V
local comment = P("#") * (1 - P("\n")) ^ 0
local space = (S(" \t\r\n") + comment) ^ 0
local name = C((R("az", "AZ", "09") + "_") ^ 1) * space
local number = R("09") ^ 1 / tonumber * space
local function symbol(text) return P(text) * space end
local endOfText = P(-1)
-- A star before a type marks a list. The codec needs the number 1 for that.
local listMark = symbol("*") * Cc(1)

local grammar = P({
    space * Ct((V("type") + V("protocol")) ^ 0) * endOfText,
    type = Ct(symbol(".") * Cg(name, "type") * V("fields")),
    protocol = Ct(Cg(name, "protocol") * Cg(number, "tag") * symbol("{") * V("part") ^ 0 * symbol("}")),
    part = C(P("request") + "response") * space * V("fields"),
    fields = Ct(symbol("{") * V("field") ^ 0 * symbol("}")),
    field = Ct(Cg(name, "name") * Cg(number, "tag") * symbol(":") * Cg(listMark, "array") ^ -1 * Cg(name, "type")),
})

-- Encodes a record in the codec's own format. "values" has an integer, a text, or nil or false for each tag, from 0 to the last one. The
-- record begins with 16-bit numbers:
--   0                for a text. All texts follow behind these numbers
--   (value + 1) * 2  for an integer
--   count * 2 - 1    for some tags without a value, before the next one with a value
local function encodeRecord(values, lastTag)
    local head, texts, skipped = {}, {}, 0
    for tag = 0, lastTag do
        local value = values[tag]
        if not value then
            skipped = skipped + 1
        else
            if skipped > 0 then head[#head + 1] = string.pack("<I2", skipped * 2 - 1) end
            skipped = 0
            local isNumber = math.type(value) == "integer"
            head[#head + 1] = string.pack("<I2", isNumber and (value + 1) * 2 or 0)
            if not isNumber then texts[#texts + 1] = string.pack("<s4", value) end
        end
    end
    return string.pack("<I2", #head) .. table.concat(head) .. table.concat(texts)
end

local function encodeList(items, encodeItem)
    local encoded = {}
    for index, item in ipairs(items) do encoded[index] = string.pack("<s4", encodeItem(item)) end
    return table.concat(encoded)
end

local schema = {}

-- Compiles the text of a schema to the format that the codec's function "newproto" requires.
function schema.compile(text)
    local types, typeNumbers, protocols = {}, {}, {}
    local function addType(typeName, fields)
        types[#types + 1] = { name = typeName, fields = fields }
        typeNumbers[typeName] = #types - 1
        return #types - 1
    end

    local entries = grammar:match(text) or error("a schema of messages can't be read")
    for _, entry in ipairs(entries) do
        if entry.type then
            addType(entry.type, entry[1])
        else
            -- The names "request" and "response" alternate with their fields. Each becomes a type of its own.
            for index = 1, #entry, 2 do
                local part, fields = entry[index], entry[index + 1]
                entry[part] = addType(entry.protocol .. "." .. part, fields)
            end
            protocols[#protocols + 1] = entry
        end
    end

    -- The codec itself describes a schema by records. The numbers are the tags of their fields.
    local function encodeField(field)
        local simpleType = SIMPLE_TYPES[field.type]
        -- A field has either a simple type or the number of another one.
        local typeNumber = not simpleType and typeNumbers[field.type]
        return encodeRecord({ [0] = field.name, [1] = simpleType, [2] = typeNumber, [3] = field.tag, [4] = field.array }, 4)
    end
    local function encodeType(entry)
        return encodeRecord({ [0] = entry.name, [1] = encodeList(entry.fields, encodeField) }, 1)
    end
    local function encodeProtocol(entry)
        return encodeRecord({ [0] = entry.protocol, [1] = entry.tag, [2] = entry.request, [3] = entry.response }, 3)
    end
    return encodeRecord({ [0] = encodeList(types, encodeType), [1] = encodeList(protocols, encodeProtocol) }, 1)
end

return schema
