-- What is worth doing next, from the first ram to the end of the story and on to the last level. It follows from how things stand with
-- the hero, so he may do all of it in another order, and finds it again when he comes back.
local arrows = require("play.arrows")
local entities = require("entities")
local achievements = require("achievements")
local events = require("events")
local celebration = require("play.celebration")
local gear = require("gear")
local levels = require("levels")
local outfits = require("outfits")
local place = require("place")
local routines = require("routines")
local tables = require("tables")
local target = require("play.target")
local texts = require("texts")
local thieves = require("play.thieves")

-- The level from which he is the Old Cairn's match.
local MATCH = tables.parameter("guardianMatch")
-- Seconds until it looks again.
local PAUSE = 0.5
-- The keys of Odo and of the gate between valley and hollow in the files of their places, and metres from which one needs no arrows to
-- what one sees. Who comes into the hollow has its gate behind him.
local ODO, GATE, NEAR, BEFORE = "41", "51", 9, 3
-- Metres above the ground at which one sees both.
local HIGH = 1.4

-- Each with the player's "words", which may speak of a level, and what E does there, by its name in "texts.deeds".
local function step(name, deed, level)
    local words = texts.quest[name]
    return { deed = deed, words = { words[1], text = words.text:format(level) } }
end

local RAMS, THIEF, GROW, MASTER = step("rams", nil, MATCH), step("thief"), step("grow", nil, MATCH), step("master", nil, levels.MAX)
local ENTER, LEAVE, FIGHT, BEAT = step("enter", "enter"), step("leave", nil, MATCH), step("fight"), step("beat")
local TAKE, SHOW, AGAIN = step("take", "take"), step("show", "talk"), step("again")

-- The module "ui.lessons" says whether the player reads that he is to talk to Odo.
local quest = { leadsToOdo = false }
-- The next one, when it looks again, and whether the Old Cairn has fallen since the hero came there.
local now, due, hasFallen = nil, 0, false
-- The work that shows him the way.
local leading

-- Odo knows that he has beaten the Old Cairn.
function quest.isOver() return achievements.has(achievements.SHOWED_TROPHY) end

-- He has beaten it, and Odo doesn't know yet.
function quest.hasNews() return outfits.hasTrophy() and achievements.isMissing(achievements.SHOWED_TROPHY) end

-- What the hollow is for. Its squire sends away whom the Old Cairn would beat, unless he fights already.
local function findInside(own)
    if hasFallen then return TAKE end
    if place.guardianState.isUp then return BEAT end
    return own.level < MATCH and LEAVE or FIGHT
end

-- Whether it has left him something to wear that he hasn't taken yet.
local function isWaiting()
    for _, entity in pairs(hasFallen and entities.all or {}) do
        if entity.kind == entities.DROP and outfits.canWear(entity.row) then return true end
    end
    return false
end

-- It plays in these two places, and has nothing to say elsewhere.
local function isInStory() return place.id == place.VALLEY or place.id == place.HOLLOW end

local function look()
    local own = entities.getHero()
    if not own or entities.isDefeated(own) or not isInStory() then return nil end
    if isWaiting() then return TAKE end
    if thieves.haveHeroItems() then return THIEF end
    if quest.hasNews() then return SHOW end
    if outfits.hasTrophy() then
        if not quest.isOver() or own.level >= levels.MAX then return nil end
        return hasFallen and AGAIN or MASTER
    end
    if place.id == place.HOLLOW then return findInside(own) end
    if own.level >= MATCH then return ENTER end
    return gear.findItem(gear.BACK) and GROW or RAMS
end

-- Nil once the story is over, and nothing makes him stronger any more.
function quest.getNext()
    if Engine.Time.RealNow >= due then now, due = look(), Engine.Time.RealNow + PAUSE end
    return now
end

-- Odo has heard of it. Whatever is left to do can wait until the feast is over.
function quest.finish()
    achievements.add(achievements.SHOWED_TROPHY)
    thieves.forgetNews()
    now, due = nil, Engine.Time.RealNow + celebration.celebrateStory()
    events.raise(events.STORY_ENDED)
end

-- Nil where he isn't there.
local function goal(home, near)
    return home and { x = home.spawnPos[1], y = home.spawnPos[2], z = home.spawnPos[3], near = near }
end

-- To whom or what arrows lead in this place, by the steps. After his victory the stairs of the hollow bring him up far from Odo.
local function findGoals()
    if not isInStory() then return {} end
    local lists = place.loadInhabitants()
    if place.id == place.HOLLOW then
        local out = goal(lists.doodad[GATE], BEFORE)
        return { [LEAVE] = out, [SHOW] = out }
    end
    return { [SHOW] = goal(lists.npc[ODO], NEAR), [ENTER] = goal(lists.doodad[GATE], NEAR), [MASTER] = goal(lists.doodad[GATE], NEAR) }
end

-- Whether he has come there, and needs no arrows any more. He may stand beside it and look elsewhere.
local function isFound(own, to)
    return entities.getDistance(own, to) <= to.near and Kestrun.KxLuaWrapper.IsInSight(to.x, to.y + HIGH, to.z)
end

events.listen(events.SCENE_OPENED, function()
    if leading then routines.stop(leading) end
    local goals = findGoals()
    leading = routines.start(arrows.showPath, isInStory, function(own)
        local wish = quest.isLeadingToOdo and SHOW or quest.getNext()
        -- What makes him stronger may be out of his sight, or below the cliff.
        if wish == RAMS or wish == GROW then return target.findFarFoe() end
        -- Behind the fallen Cairn he sees the way up.
        local to = not hasFallen and goals[wish]
        return to and not target.isFighting() and not isFound(own, to) and to
    end)
end)
events.listen(events.VICTORY, function() hasFallen = true end)
events.listen(events.SCENE_CHANGE, function()
    now, due, hasFallen = nil, 0, false
    if leading then routines.stop(leading) end
end)

return quest
