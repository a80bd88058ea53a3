-- How many letters a message still has room for, beside the line in which the player writes, once there are few. What is longer stays
-- there until he has shortened it.
local sounds = require("sounds")
local texts = require("texts")

-- The server takes so many. From how many left he sees it.
local MOST, FEW = 120, 20

local letters = {}

-- As the server counts them: rare ones, which take four bytes, are two.
local function left(text)
    local _, rare = text:gsub("[\240-\247]", "")
    return MOST - utf8.len(text) - rare
end

-- For a window with a field that has the part "count".
function letters.watch(window, path)
    local field, count = window:part(path, Engine.InputField), path .. "/count"
    local function show(text)
        local more = left(text)
        window:show(count, more <= FEW)
        window:write(count, (more < 0 and texts.lettersOver or texts.lettersLeft):format(math.abs(more)))
        window:part(count, Engine.Text).Color = more < 0 and Engine.Color(0.94, 0.54, 0.48, 1) or Engine.Color(0.95, 0.9, 0.78, 0.7)
    end
    window:listen(field.Changed, show)
    show(field.Value)
end

-- Whether a message can be sent; if not, he hears so.
function letters.fit(text)
    if left(text) >= 0 then return true end
    sounds.play("error")
    return false
end

return letters
