-- What has been said lately, and what has happened to the hero, the newest last. Text may hold small pictures:
--
--     messages.add(messages.picture("skybell") .. " Skybell")
--
-- News pass soon, and make room for talk.
local MOST, NEWS, TALK = 6, 12, 60
-- Among the preferences, with the name of what he has read.
local TOLD = "told_"

local messages = { all = {}, version = 0 }

local function change() messages.version = messages.version + 1 end

-- The oldest of the news; of talk only where there is nothing else.
local function findLeast()
    for place, message in ipairs(messages.all) do
        if not message.isSaid then return place end
    end
    return 1
end

local function put(message)
    for place = #messages.all, 1, -1 do
        if messages.all[place].about == message.about then table.remove(messages.all, place) end
    end
    if #messages.all == MOST then table.remove(messages.all, findLeast()) end
    table.insert(messages.all, message)
    change()
end

-- What has happened: stays until it has been read, or for so many seconds, or until there is something newer about the same.
function messages.add(text, seconds, about)
    put({ text = text, ends = Engine.Time.RealNow + (seconds or NEWS), about = about or text })
end

-- What is worth reading only once for good.
function messages.once(name, text)
    if Engine.Prefs.Has(TOLD .. name) then return end
    Engine.Prefs.Set(TOLD .. name, 1)
    messages.add(text)
end

-- What a player has said. Who says the same again at once is read once.
function messages.say(text)
    local last = messages.all[#messages.all]
    put({ text = text, ends = Engine.Time.RealNow + TALK, isSaid = true, about = last and last.text == text and last.about or {} })
end

-- For one of the small pictures in the skin's "icons".
function messages.picture(name) return ("<quad name=%s size=18 width=1 />"):format(name) end

-- Each frame: forgets what is old.
function messages.step()
    local now = Engine.Time.RealNow
    for place = #messages.all, 1, -1 do
        if now > messages.all[place].ends then
            table.remove(messages.all, place)
            change()
        end
    end
end

return messages
