-- What is worth doing next, from the first ram to the end of the story and on to the last level. It follows from how things stand with
-- the hero, so he may do all of it in another order, and finds it again when he comes back.
local arrows = require("play.arrows")
local beings = require("beings")
local deeds = require("deeds")
local events = require("events")
local gear = require("gear")
local hint = require("ui.hint")
local levels = require("levels")
local looks = require("looks")
local place = require("place")
local routines = require("routines")
local tables = require("tables")
local texts = require("texts")
local thieves = require("play.thieves")

-- The level from which he is the Old Cairn's match.
local MATCH = tables.parameter("guardianMatch")
-- Seconds until it looks again.
local PAUSE = 0.5
-- His key in the file of the place, and metres from which one sees him.
local ODO, NEAR = "41", 9

-- Each with the player's "words", which may speak of a level, and what E does there, by its name in "texts.deeds".
local function step(name, deed, level)
    local words = texts.quest[name]
    return { deed = deed, words = { words[1], text = words.text:format(level) } }
end

local RAMS, THIEF, GROW, MASTER = step("rams"), step("thief"), step("grow", nil, MATCH), step("master", nil, levels.LAST)
local ENTER, FIGHT, TAKE, SHOW = step("enter", "enter"), step("fight"), step("take", "take"), step("show", "talk")

local quest = {}
-- The next one, when it looks again, and whether the Old Cairn has fallen since the hero came there.
local now, due, hasFallen = nil, 0, false
-- The work that leads him to Odo.
local leading

-- Odo knows that he has beaten the Old Cairn.
function quest.isOver() return deeds.has(deeds.TOLD) end

-- He has beaten it, and Odo doesn't know yet.
function quest.isNews() return looks.hasTrophy() and deeds.lacks(deeds.TOLD) end

local function look()
    local own = beings.hero()
    if not own or beings.isFallen(own) then return nil end
    if thieves.haveAny() then return THIEF end
    if quest.isNews() then return SHOW end
    if looks.hasTrophy() then return quest.isOver() and own.level < levels.LAST and MASTER or nil end
    if place.id == place.HOLLOW then return hasFallen and TAKE or FIGHT end
    if own.level >= MATCH then return ENTER end
    return gear.at(gear.BACK) and GROW or RAMS
end

-- Nil once the story is over, and nothing makes him stronger any more.
function quest.next()
    if Engine.Time.RealNow >= due then now, due = look(), Engine.Time.RealNow + PAUSE end
    return now
end

-- Odo has heard of it.
function quest.finish()
    deeds.add(deeds.TOLD)
    thieves.forgetNews()
    hint.tell(texts.storyEnds)
end

-- Arrows lead to him, as the way out of the hollow ends far from there.
events.listen(events.SCENE_OPENED, function()
    local person = place.inhabitants().npc[ODO]
    if not person then return end
    local odo = { x = person.spawnPos[1], y = person.spawnPos[2], z = person.spawnPos[3] }
    if leading then routines.stop(leading) end
    leading = routines.start(arrows.lead, function() return not quest.isOver() end, function(own)
        return quest.isNews() and not thieves.haveAny() and beings.distance(own, odo) > NEAR and odo
    end)
end)
events.listen(events.VICTORY, function() hasFallen = true end)
events.listen(events.SCENE_CHANGE, function()
    now, due, hasFallen = nil, 0, false
    if leading then routines.stop(leading) end
end)

return quest
