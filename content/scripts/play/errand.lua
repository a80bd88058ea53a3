-- The hero's way to somebody, and what he does there: he strikes foes until they fall, and talks with people.
local Talk = require("ui.talk")
local beings = require("beings")
local events = require("events")
local hero = require("play.hero")
local target = require("play.target")

-- Metres from which one talks or picks up, in which one looks for somebody to do so with, and by which he must have moved for
-- another way to be sought.
local NEAR, AROUND, MOVED = 2, 8, 0.5
local MEETING = { [beings.NPC] = true, [beings.PLANT] = true, [beings.DROP] = true }
local STRIKING = 3

local errand = {}
local goal, sought

local function isDone(being) return beings.all[being.id] ~= being or being.isDead end

local function reach(being)
    local skill = being.kind == beings.MONSTER and hero.skill(1)
    return skill and skill.reach or NEAR
end

local function act(being)
    if being.kind == beings.MONSTER then
        hero.use(1)
        return
    end
    goal = nil
    if being.kind == beings.NPC then Talk:open(being) end
end

function errand.to(being)
    target.choose(being)
    goal, sought = being, nil
    errand.step()
end

function errand.stop() goal = nil end

-- To whoever is nearest of those with whom one talks, or who can be picked up.
function errand.nearest()
    local own, found = beings.hero(), nil
    for _, being in pairs(beings.all) do
        local distance = MEETING[being.kind] and beings.distance(own, being)
        if distance and distance < AROUND and (not found or distance < beings.distance(own, found)) then found = being end
    end
    if found then errand.to(found) else hero.refuse() end
end

-- Each frame.
function errand.step()
    local own = beings.hero()
    if goal and (not own or own.isDead or isDone(goal)) then goal = nil end
    if not goal or own.state == STRIKING then return end
    if beings.distance(own, goal) <= reach(goal) then
        if sought then hero.stop() end
        sought = nil
        act(goal)
    elseif not sought or beings.distance(sought, goal) > MOVED then
        sought = { x = goal.x, z = goal.z }
        hero.walkTo(goal.x, goal.y, goal.z)
    end
end

events.listen(events.SCENE_CHANGE, errand.stop)

return errand
