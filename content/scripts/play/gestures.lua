-- What the hero tells others without words: he waves or dances until something else is to be done, or sits down until he is
-- led away or struck.
local entities = require("entities")
local data = require("data")
local task = require("play.task")
local events = require("events")
local hero = require("play.hero")
local actions = require("play.actions")
local riding = require("play.riding")
local server = require("server")
local texts = require("texts")
local wading = require("play.wading")

-- By what the client knows them.
local KINDS = { wave = { emoji = 1, impart = 0 }, dance = { emoji = 2, impart = 0 }, sit = { emoji = 0, impart = 1 } }
local NONE = { emoji = 0, impart = 0 }

local gestures = {}

-- What the server has heard him begin, and whether he does that by now.
local told, isShown

local function show(gesture)
    -- The same one again begins anew.
    for _, shown in ipairs({ NONE, gesture }) do
        for name, value in pairs(shown) do Kestrun.KxLuaWrapper.UpdateEntityProp(entities.heroId, name, value) end
    end
    server.request("gesture", gesture)
    told, isShown = gesture ~= NONE and gesture or nil, false
end

-- Who is told to sit while he does gets up.
function gestures.start(kind)
    if hero.isSteered() then
        actions.refuse(texts.standStill)
        return
    end
    -- Nobody would give up his horse to wave.
    if riding.isRiding(entities.getHero()) then
        actions.refuse(texts.onHorse)
        return
    end
    if kind == "sit" and wading.isInWater(entities.getHero()) then
        actions.refuse(texts.tooWet)
        return
    end
    local gesture = kind == "sit" and entities.getHero().state == entities.SITTING and NONE or KINDS[kind]
    if actions.start({ from = actions.STANDING, try = function() show(gesture) end }) then task.stop() end
end

-- Whatever ends it, others hear so: he may have got up for something that came to nothing.
data.listen(data.HERO, function(record)
    if not told or not record.state then return end
    if record.state == (told.impart == 1 and entities.SITTING or entities.GESTURING) then
        isShown = true
    elseif isShown then
        told = nil
        server.request("gesture", NONE)
    end
end)

-- Nobody has to be told to dance at his own feast.
events.listen(events.STORY_ENDED, function()
    local own = entities.getHero()
    if own and actions.STANDING[own.state] and not hero.isSteered() and not riding.isRiding(own) then gestures.start("dance") end
end)

events.listen(events.DAMAGE, function(_, struck)
    if struck == entities.heroId then Kestrun.KxLuaWrapper.UpdateEntityProp(struck, "impart", 0) end
end)

return gestures
