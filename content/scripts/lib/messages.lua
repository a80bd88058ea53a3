-- What has been said lately, and what has happened to the hero, the newest last. Text may hold small pictures:
--
--     messages.add(messages.picture("skybell") .. " Skybell")
--
-- News pass soon, and make room for talk, which can be read again while the player writes: so many lines of it stay. But the latest
-- news are read, however much friends have to say.
local MOST, KEPT, LATEST, NEWS, TALK = 6, 24, 2, 12, 60
-- Among the preferences, with the name of what he has read.
local TOLD = "told_"

local messages = { version = 0 }
local all = {}
-- Seconds in which the player could read. What comes while he can't waits for him.
local now = 0

local function change() messages.version = messages.version + 1 end

-- Leaves so many of them: the oldest of the news go first, and then the oldest of what was said.
local function shorten(list, most)
    while #list > most do
        local news, talk = {}, {}
        for place, message in ipairs(list) do table.insert(message.isSaid and talk or news, place) end
        table.remove(list, #news > LATEST and news[1] or talk[1])
    end
end

-- What isn't so any more.
function messages.remove(about)
    for place = #all, 1, -1 do
        if all[place].about == about then table.remove(all, place) end
    end
    change()
end

local function put(message)
    messages.remove(message.about)
    table.insert(all, message)
    shorten(all, KEPT)
    change()
end

-- The texts to show: those that are new, or all.
function messages.getTexts(isAll)
    local shown, lines = {}, {}
    for _, message in ipairs(all) do
        if isAll or not message.isOld then table.insert(shown, message) end
    end
    if not isAll then shorten(shown, MOST) end
    for place, message in ipairs(shown) do lines[place] = message.text end
    return lines
end

-- What has happened: stays until it has been read, or for so many seconds, or until there is something newer about the same.
function messages.add(text, seconds, about)
    put({ text = text, ends = now + (seconds or NEWS), about = about or text })
end

-- What is worth reading only once for good.
function messages.addOnce(name, text)
    if Engine.Prefs.Has(TOLD .. name) then return end
    Engine.Prefs.Set(TOLD .. name, 1)
    messages.add(text)
end

-- What a player has said. Or what one wants to read again beside that, until there is something newer about the same.
function messages.addTalk(text, about) put({ text = text, ends = now + TALK, isSaid = true, about = about or {} }) end

-- For one of the small pictures in the skin's "icons".
function messages.getIcon(name) return ("<quad name=%s size=18 width=1 />"):format(name) end

-- Each frame in which the player can read them.
function messages.step()
    now = now + Engine.Time.RealDelta
    for place = #all, 1, -1 do
        local message = all[place]
        if now > message.ends and not message.isOld then
            message.isOld = true
            if not message.isSaid then table.remove(all, place) end
            change()
        end
    end
end

return messages
