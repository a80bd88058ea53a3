-- The hero's way to somebody, and what he does there: he strikes foes until they fall, and talks with people.
local Talk = require("ui.talk")
local beings = require("beings")
local blessings = require("play.blessings")
local events = require("events")
local hero = require("play.hero")
local kites = require("play.kites")
local reasons = require("play.reasons")
local riding = require("play.riding")
local room = require("room")
local skills = require("skills")
local target = require("play.target")
local texts = require("texts")
local things = require("play.things")
local ways = require("ways")

-- Metres from which one talks or picks up, in which one looks for somebody to do so with, and by which he must have moved for
-- another way to be sought.
local NEAR, AROUND, MOVED = 2, 8, 0.5
local TAKING = { [beings.PLANT] = true, [beings.DROP] = true }
local MEETING = { [beings.NPC] = true, [beings.PLANT] = true, [beings.DROP] = true, [beings.DOODAD] = true }
-- Part of a skill's reach from which it is used, metres that he runs to do so, and from which he finds somebody whom he hasn't in
-- view yet.
local REACH, RUN, FINDS = 0.8, 12, 10
-- Part of the distance from which he acts, at which he stops.
local CLOSE = 0.9
-- Metres to a guardian's middle within which nobody sees him between its feet, and seconds that he takes to step out.
local FEET, STEPPING = 2, 0.35
-- The key of the skill that one uses again and again.
local FIRST = 1

local errand = {}
-- To whom he goes, from how near he acts, and the key of the skill with which he strikes next.
local goal
-- Where that one was when the way was sought; nil while he doesn't walk.
local sought
-- The last conversation.
local talk

local function reach(key, foe) return hero.skill(key).reach * REACH + beings.girth(foe) end

local function act()
    local being = goal.being
    if target.isFoe(being) then
        if hero.canUse(goal.key) then
            hero.use(goal.key, being)
            goal.begun = Engine.Time.ExactNow + skills.BEGINNING
        end
        -- The others rest afterwards. He fights on with the first.
        goal.key, goal.near = FIRST, reach(FIRST, being)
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

-- A shade has no hands: the window says so.
local function isShade()
    local isFallen = beings.isFallen(beings.hero())
    if isFallen then hero.refuse() end
    return isFallen
end

function errand.to(being)
    -- It is his in a moment.
    if things.isTaking(being) or isShade() then return end
    things.stand()
    if not TAKING[being.kind] and being.kind ~= beings.DOODAD then target.choose(being) end
    local near = being.kind == beings.NPC and riding.isOn(beings.hero()) and riding.WIDTH / CLOSE or NEAR
    goal = { being = being, key = FIRST, near = target.isFoe(being) and reach(FIRST, being) or near }
    sought = nil
    errand.step()
end

-- At whom he strikes, or runs to do so; nil for nobody.
function errand.foe() return goal and target.isFoe(goal.being) and goal.being or nil end

function errand.stop()
    goal = nil
    if beings.hero() then hero.rein() end
    things.stand()
end

-- Uses the skill of a key against the foe whom he has in view, who may stand some steps away, and fights on until that one has
-- fallen. Whom the player leads doesn't go there by himself, and strikes at once. Only the first is used into the air.
function errand.strike(key)
    if isShade() then return end
    -- What he is about goes on.
    if not hero.canUse(key) then
        hero.refuse()
        return
    end
    goal = nil
    if key ~= FIRST then hero.rein() end
    local isLed, skill = hero.isSteered(), hero.skill(key)
    local near = isLed and skill.reach or skill.reach * REACH
    local foe, isMet = target.foe(isLed and near or near + RUN, isLed and near or FINDS)
    if isMet then
        goal, sought = { being = foe, key = key, near = near + beings.girth(foe) }, nil
        errand.step()
        return
    end
    if key == FIRST then hero.use(key) end
    if foe then
        reasons.tell((target.canMeet(foe) and texts.tooFar or texts.noWay):format(foe.name))
    elseif key ~= FIRST then
        hero.refuse()
    end
end

-- Has the next foe in view. Who is fighting goes on with that one.
function errand.turn()
    target.next()
    local foe = target.get()
    if goal and target.isFoe(goal.being) and foe and foe ~= goal.being then errand.to(foe) end
end

-- To whoever is nearest of those with whom one talks, or who can be picked up; what he has no need of comes last. Or into a
-- gate, if there is nobody, or he stands right beside it and has no need of anything nearer.
function errand.meet(gate, isBeside)
    if isShade() then return end
    local own, found, least = beings.hero(), nil, math.huge
    for _, being in pairs(beings.all) do
        local distance = (MEETING[being.kind] or riding.hasSeat(being)) and things.isFree(being) and beings.distance(own, being)
        if distance and distance < AROUND then
            if things.isNeedless(being) then distance = distance + AROUND end
            if distance < least then found, least = being, distance end
        end
    end
    if gate and (not found or isBeside and beings.distance(own, gate) < least) then
        errand.walkTo(gate.x, gate.y, gate.z)
    elseif found then
        errand.to(found)
    else
        hero.refuse()
    end
end

-- To a place, where he has nothing else to do.
function errand.walkTo(x, y, z)
    errand.stop()
    hero.walkTo(x, y, z)
end

-- Sets out for whom he wants to meet, or says that no way leads there.
local function go(own, being)
    sought = { x = being.x, z = being.z }
    local last = ways.find(own, being)
    if not ways.areNear(last, being, goal.near) then
        goal = nil
        hero.stop()
        reasons.tell(texts.noWay:format(being.name))
        return
    end
    -- Bodies keep apart. What stands between he goes round.
    local place = room.before(own, being, goal.near * CLOSE)
    last = ways.find(own, place)
    if not ways.areNear(last, place, MOVED) or not ways.areNear(last, being, goal.near) then place = being end
    hero.walkTo(place.x, place.y, place.z)
end

-- Each frame.
function errand.step()
    local own, being = beings.hero(), goal and goal.being
    if goal and (beings.isFallen(own) or being.isDead or beings.all[being.id] ~= being) then goal = nil end
    -- His blows may meet others on the way.
    if goal and target.isFoe(being) then target.choose(being) end
    if not goal or own.state == beings.STRIKES or Engine.Time.ExactNow < (goal.begun or 0) then return end
    if not sought and beings.isGuardian(being) and beings.distance(own, being) < FEET then
        go(own, being)
        if goal then goal.begun = Engine.Time.ExactNow + STEPPING end
    elseif ways.areNear(own, being, goal.near) then
        if sought then hero.stop() end
        sought = nil
        act()
    elseif not sought or own.state == beings.STANDS or beings.distance(sought, being) > MOVED then
        go(own, being)
    end
end

events.listen(events.SCENE_CHANGE, errand.stop)

return errand
