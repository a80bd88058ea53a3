-- The hero's way to somebody, and what he does there: he strikes foes until they fall, and talks with people.
local Talk = require("ui.talk")
local beings = require("beings")
local blessings = require("play.blessings")
local events = require("events")
local hero = require("play.hero")
local kites = require("play.kites")
local riding = require("play.riding")
local target = require("play.target")
local things = require("play.things")

-- Metres from which one talks or picks up, in which one looks for somebody to do so with, and by which he must have moved for
-- another way to be sought.
local NEAR, AROUND, MOVED = 2, 8, 0.5
local TAKING = { [beings.PLANT] = true, [beings.DROP] = true }
local MEETING = { [beings.NPC] = true, [beings.PLANT] = true, [beings.DROP] = true, [beings.DOODAD] = true }
-- Part of a skill's reach from which it is used, and metres that he runs to do so.
local REACH, RUN = 0.8, 12
-- Part of the distance from which he acts, at which he stops.
local CLOSE = 0.9
local STANDING, STRIKING, FIRST = 1, 3, 1

local errand = {}
-- To whom he goes, the key of the skill with which he strikes, and whether he does so only once.
local goal
-- Where that one was when the way was sought; nil while he doesn't walk.
local sought
-- The last conversation.
local talk

local function reach(key, foe) return hero.skill(key).reach * REACH + beings.girth(foe) end

local function act()
    local being = goal.being
    if target.isFoe(being) then
        hero.use(goal.key, being)
        if goal.isOnce then goal = nil end
        return
    end
    goal = nil
    if riding.hasSeat(being) then riding.join(being) end
    if TAKING[being.kind] then things.take(being) end
    if being.kind == beings.DOODAD and not kites.take(being) then blessings.touch(being) end
    if being.kind ~= beings.NPC then return end
    if talk then talk:close() end
    talk = Talk:open(being)
end

function errand.to(being)
    -- It is his in a moment.
    if things.isTaking(being) then return end
    things.stand()
    if not TAKING[being.kind] and being.kind ~= beings.DOODAD then target.choose(being) end
    goal = { being = being, key = FIRST, near = target.isFoe(being) and reach(FIRST, being) or NEAR }
    sought = nil
    errand.step()
end

function errand.stop()
    goal = nil
    things.stand()
end

-- Uses the skill of a key: against the foe whom he has in view, who may stand some steps away, or else into the air. Whom the
-- player leads doesn't go there by himself, and strikes at once.
function errand.strike(key)
    goal = nil
    local own, foe = beings.hero(), target.foe()
    if not hero.canUse(key) then
        hero.refuse()
    elseif foe and beings.distance(own, foe) < reach(key, foe) + (hero.isSteered() and 0 or RUN) then
        goal, sought = { being = foe, key = key, near = reach(key, foe), isOnce = true }, nil
        errand.step()
    else
        hero.use(key)
    end
end

-- To whoever is nearest of those with whom one talks, or who can be picked up.
function errand.meet()
    local own, found = beings.hero(), nil
    for _, being in pairs(beings.all) do
        local distance = (MEETING[being.kind] or riding.hasSeat(being)) and things.isFree(being) and beings.distance(own, being)
        if distance and distance < AROUND and (not found or distance < beings.distance(own, found)) then found = being end
    end
    if found then errand.to(found) else hero.refuse() end
end

-- Each frame.
function errand.step()
    local own, being = beings.hero(), goal and goal.being
    if goal and (own.isDead or being.isDead or beings.all[being.id] ~= being) then goal = nil end
    if not goal or own.state == STRIKING then return end
    if beings.distance(own, being) <= goal.near then
        if sought then hero.stop() end
        sought = nil
        act()
    elseif not sought or own.state == STANDING or beings.distance(sought, being) > MOVED then
        sought = { x = being.x, z = being.z }
        -- Bodies keep apart.
        local place = beings.before(own, being, goal.near * CLOSE)
        hero.walkTo(place.x, place.y, place.z)
    end
end

events.listen(events.SCENE_CHANGE, errand.stop)

return errand
