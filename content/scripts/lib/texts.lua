-- The game's own texts in the player's language: read as fields by scripts, and named with an "@" by templates.
-- Messages of the client and the server have codes, see "message".
local TITLE_FACE, TEXT_FACE = "AveriaSerif-Bold", "Fonts/WRYH.ttf"

-- Letters of a name or a message from elsewhere that are shown. No player can write so many, and each costs its time to draw.
local LONGEST = 200

local language = Kestrun.GlobalConstant.LANG_ID
local known = require("texts." .. language)
local texts = {}

local function find(key)
    return known[key] or error(("there is no text '%s' in '%s'"):format(key, language), 3)
end

-- One of several names that a file from the server gives, by language.
function texts.choose(names)
    return names[language] or names.en or ""
end

-- What a table calls somebody or something.
function texts.called(name) return known.names[name] or name end

-- As much as can be shown of what others have written, names too: they write what they like, but no markup, and in one line.
function texts.short(text)
    return (text:sub(1, (utf8.offset(text, LONGEST + 1) or 0) - 1):gsub("<", "‹"):gsub("%c", " "))
end

function texts.message(code)
    return known.codes[code] or Kestrun.LangManager.Instance:GetText(code)
end

local function write(text)
    local key = text.Value:match("^@(.+)")
    if key then text.Value = find(key) end
    -- The face of titles has Latin letters only; names can have any.
    local face = text.Font
    if face.Name == TITLE_FACE then
        face.Fallback = Kestrun.KxLuaHelper.LoadResource(TEXT_FACE, Engine.Font)
    end
end

-- Writes the texts into the copy of a template.
function texts.fill(part)
    local text = part:GetComponent(Engine.Text)
    if text then write(text) end
    for place = 0, part.ChildCount - 1 do texts.fill(part:GetChild(place)) end
end

return setmetatable(texts, {
    __index = function(_, key)
        -- No tail call, or the error would name another line.
        local text = find(key)
        return text
    end,
})
