-- The game's texts in the player's language. Scripts read a text as a field, such as texts.back. Templates name it with an "@", such as
-- "@back". A text that doesn't exist is an error. Messages of the client and the server have numbers, see texts.message.

-- The font of titles has only Latin letters. The other font has all that names can contain.
local TITLE_FONT, TEXT_FONT = "AveriaSerif-Bold", "Fonts/WRYH.ttf"
-- The greatest number of letters that is shown of a text from elsewhere. Players can't write so many, and each letter takes time to draw.
local MAX_LENGTH = 200

local language = Kestrun.GlobalConstant.LANG_ID
local textsByKey = require("texts." .. language)
local texts = {}

local function find(key)
    return textsByKey[key] or error(("there is no text '%s' in '%s'"):format(key, language), 3)
end

-- Returns the right one of several names by language, as files from the central server contain them.
function texts.choose(names)
    return names[language] or names.en or ""
end

-- Returns the name to show for a name in a table.
function texts.called(name) return textsByKey.names[name] or name end

-- Returns a text from other players so that it can be shown: shortened, without markup, and in one line.
function texts.short(text)
    -- This is nil if the text isn't too long.
    local excess = utf8.offset(text, MAX_LENGTH + 1)
    local shortened = text:sub(1, (excess or 0) - 1)
    local withoutMarkup = shortened:gsub("<", "‹")
    local line = withoutMarkup:gsub("%c", " ")
    return line
end

-- Returns the text of a message by its number.
function texts.message(code)
    return textsByKey.codes[code] or Kestrun.LangManager.Instance:GetText(code)
end

local function fillText(text)
    local key = text.Value:match("^@(.+)")
    if key then text.Value = find(key) end
    local font = text.Font
    if font.Name == TITLE_FONT then
        font.Fallback = Kestrun.KxLuaHelper.LoadResource(TEXT_FONT, Engine.Font)
    end
end

-- Replaces all keys by their texts in a copy of a template, including its children.
function texts.fill(part)
    local text = part:GetComponent(Engine.Text)
    if text then fillText(text) end
    for index = 0, part.ChildCount - 1 do texts.fill(part:GetChild(index)) end
end

return setmetatable(texts, {
    __index = function(_, key)
        -- With "return find(key)", the error would name another line, because Lua forgets the caller of such a call.
        local text = find(key)
        return text
    end,
})
