-- Stores the latest messages for the player: news about the game, and what players have said. A text can contain icons:
--
--     messages.add(messages.getIcon("skybell") .. " Skybell")
--
-- News disappear soon, and are the first to be removed if there are too many messages. Talk stays for longer, and the player can read
-- it again while writing.

-- How many messages are shown, and how many are stored.
local MAX_SHOWN, MAX_STORED = 6, 24
-- The latest news are never removed in favour of talk.
local PROTECTED_NEWS = 2
-- The seconds for which a message is shown.
local NEWS_TIME, TALK_TIME = 12, 60
-- The preferences with this prefix name the messages that are shown only once for good.
local SHOWN_PREFIX = "told_"

-- The version increases whenever the messages change.
local messages = { version = 0 }
-- All stored messages, the oldest one first.
local all = {}
-- A clock in seconds that stands still while the player can't read the messages.
local now = 0

local function increaseVersion() messages.version = messages.version + 1 end

-- Removes messages from a list until it isn't longer than the maximum. The oldest news go first, then the oldest talk.
local function shorten(list, maxCount)
    while #list > maxCount do
        local news, talk = {}, {}
        for index, message in ipairs(list) do table.insert(message.isTalk and talk or news, index) end
        table.remove(list, #news > PROTECTED_NEWS and news[1] or talk[1])
    end
end

-- Removes all messages about a topic. The topic is what messages.add or messages.addTalk got.
function messages.remove(topic)
    for index = #all, 1, -1 do
        if all[index].topic == topic then table.remove(all, index) end
    end
    increaseVersion()
end

local function replaceByTopic(message)
    messages.remove(message.topic)
    table.insert(all, message)
    shorten(all, MAX_STORED)
    increaseVersion()
end

-- Returns the texts to show: only the latest ones, or also those whose time is over.
function messages.getTexts(withOld)
    local shown, texts = {}, {}
    for _, message in ipairs(all) do
        if withOld or not message.isOld then table.insert(shown, message) end
    end
    if not withOld then shorten(shown, MAX_SHOWN) end
    for index, message in ipairs(shown) do texts[index] = message.text end
    return texts
end

-- Adds news. The time in seconds and the topic are optional. A later message about the same topic replaces this one.
function messages.add(text, seconds, topic)
    replaceByTopic({ text = text, ends = now + (seconds or NEWS_TIME), topic = topic or text })
end

-- Adds news that the player sees only once, even if the game is started again. The name identifies them.
function messages.addOnce(name, text)
    if Engine.Prefs.Has(SHOWN_PREFIX .. name) then return end
    Engine.Prefs.Set(SHOWN_PREFIX .. name, 1)
    messages.add(text)
end

-- Adds something that a player has said, or that is worth reading again. A later message about the same topic replaces this one. Without
-- a topic it isn't replaced.
function messages.addTalk(text, topic)
    replaceByTopic({ text = text, ends = now + TALK_TIME, isTalk = true, topic = topic or {} })
end

-- Returns the markup for an icon of the sheet "icons".
function messages.getIcon(name) return ("<quad name=%s size=18 width=1 />"):format(name) end

-- Returns the markup for another player's name. The player can click it to write to that player alone.
function messages.getLink(name) return ("<a color=#A9CDF4 data=%s>%s</a>"):format(name, name) end

-- Called in each frame in which the player can read the messages.
function messages.step()
    now = now + Engine.Time.RealDelta
    for index = #all, 1, -1 do
        local message = all[index]
        if now > message.ends and not message.isOld then
            message.isOld = true
            if not message.isTalk then table.remove(all, index) end
            increaseVersion()
        end
    end
end

return messages
