-- Converts bytes to base64 text and back. The client and the scripts exchange encoded messages as such texts.
local DIGITS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"

local base64 = {}
-- The value of each digit, by its character code.
local digitValues = {}
for index = 1, #DIGITS do digitValues[DIGITS:byte(index)] = index - 1 end

local function getDigit(value) return DIGITS:sub(value + 1, value + 1) end

function base64.encode(bytes)
    -- Each group of up to three bytes becomes four digits. "=" stands for a digit that isn't needed.
    local text = bytes:gsub("..?.?", function(group)
        local first, second, third = group:byte(1, 3)
        local bits = first << 16 | (second or 0) << 8 | (third or 0)
        local thirdDigit = second and getDigit(bits >> 6 & 63) or "="
        local fourthDigit = third and getDigit(bits & 63) or "="
        return getDigit(bits >> 18) .. getDigit(bits >> 12 & 63) .. thirdDigit .. fourthDigit
    end)
    return text
end

function base64.decode(text)
    local bytes = text:gsub("(.)(.)(.)(.)", function(...)
        local bits, byteCount = 0, 3
        for _, digit in ipairs({ ... }) do
            local value = digitValues[digit:byte()]
            if not value then byteCount = byteCount - 1 end
            bits = bits << 6 | (value or 0)
        end
        return string.pack(">I3", bits):sub(1, byteCount)
    end)
    return bytes
end

return base64
