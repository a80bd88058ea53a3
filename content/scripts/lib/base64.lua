-- Bytes as text, as messages travel between the client and the scripts.
local DIGITS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"

local base64 = {}
local values = {}
for place = 1, #DIGITS do values[DIGITS:byte(place)] = place - 1 end

local function digit(value) return DIGITS:sub(value + 1, value + 1) end

function base64.encode(bytes)
    local text = bytes:gsub("..?.?", function(group)
        local a, b, c = group:byte(1, 3)
        local bits = a << 16 | (b or 0) << 8 | (c or 0)
        return digit(bits >> 18) .. digit(bits >> 12 & 63) .. (b and digit(bits >> 6 & 63) or "=") .. (c and digit(bits & 63) or "=")
    end)
    return text
end

function base64.decode(text)
    local bytes = text:gsub("(.)(.)(.)(.)", function(...)
        local bits, count = 0, 3
        for _, character in ipairs({ ... }) do
            local value = values[character:byte()]
            if not value then count = count - 1 end
            bits = bits << 6 | (value or 0)
        end
        return string.pack(">I3", bits):sub(1, count)
    end)
    return bytes
end

return base64
