-- What the player lets his hero do. Whatever can't be done now is answered by a sound.
local aim = require("play.aim")
local beings = require("beings")
local blessings = require("play.blessings")
local data = require("data")
local events = require("events")
local misses = require("play.misses")
local sitting = require("play.sitting")
local skills = require("skills")
local sounds = require("sounds")

local wrapper = Kestrun.KxLuaWrapper
local ROLL, NOBODY = 1, -1
-- What has happened to a skill's rest: it begins, or all go by faster.
local STARTS, HURRIES = 1, 2

local hero = {}
-- Where he is led by keys or stick.
local stickX, stickZ = 0, 0
-- When skills have rested, by their ids, and how much faster than time that goes.
local rested, pace = {}, 1

-- In a direction on the ground, as long as it isn't told otherwise; (0, 0) stops him.
function hero.steer(x, z)
    -- Whom a blow has halted sets out again, though the key was never let go.
    local own = beings.hero()
    local isHalted = own and own.state == beings.STANDS and (x ~= 0 or z ~= 0)
    if x == stickX and z == stickZ and not isHalted then return end
    if sitting.isOn() then
        -- It is asked again until he is on his feet.
        sitting.stop()
        return
    end
    stickX, stickZ = x, z
    wrapper.JoystickControl(x, 0, z)
end

function hero.isSteered() return stickX ~= 0 or stickZ ~= 0 end

function hero.walkTo(x, y, z)
    sitting.before(function() wrapper.RoleMove(beings.heroId, x, y, z, 0, false) end)
end

-- At once, by the degrees of the camera.
function hero.face(degrees)
    local own, turn = beings.hero(), math.rad(degrees)
    wrapper.FaceToPoint(own.id, own.x + math.sin(turn), own.y, own.z + math.cos(turn), false, 0)
end

function hero.stop() wrapper.RoleStop(beings.heroId) end

-- The skill of a key, or nil.
function hero.skill(number)
    if blessings.skill then return number == 1 and skills.get(blessings.skill) or nil end
    local own = beings.hero()
    return own and skills.ofHeroes(own.calling)[number]
end

-- For how many seconds a skill still rests. They may be shorter than others.
function hero.rest(skill)
    return skill and math.max(0, (rested[skill.id] or 0) - Engine.Time.ExactNow) * pace or 0
end

local function setPace(faster)
    local now = Engine.Time.ExactNow
    for id, time in pairs(rested) do rested[id] = now + (time - now) * pace / faster end
    pace = faster
end

-- "Not yet."
function hero.refuse() sounds.play("error") end

function hero.canUse(number)
    local skill = hero.skill(number)
    return skill and not beings.isFallen(beings.hero()) and hero.rest(skill) == 0
end

-- Strikes with the skill of a key, towards somebody or where he looks. Some have a second blow, which follows by itself while
-- nobody leads him.
function hero.use(number, being)
    local own, skill = beings.hero(), hero.skill(number)
    -- On his way to a foe he may have taken another shape.
    if not skill then return end
    local x, z = 0, 0
    if being then x, z = being.x - own.x, being.z - own.z end
    sitting.before(function()
        if being then wrapper.FaceToPoint(own.id, being.x, own.y, being.z, false, 0) end
        wrapper.RoleSkill(own.id, skill.id, x, 0, z, 1, being and being.id or NOBODY, being ~= nil and not hero.isSteered())
        if not being then return end
        aim(skill, being)
        misses.watch(being)
    end)
end

-- The blow that runs is the last one.
function hero.rein() wrapper.RoleStopSkill(beings.heroId) end

function hero.roll()
    sitting.before(function() wrapper.RoleSlide(beings.heroId, ROLL) end)
end

-- The client tells when a skill begins to rest, but not for how long.
data.listen(data.HERO, function(record)
    for at = 0, #(record.skillCds or "") - 1 do
        local change = record.skillCds[at]
        local number = tonumber(change.key)
        if change.value == HURRIES then
            setPace(number)
        else
            local id = math.tointeger(number)
            rested[id] = Engine.Time.ExactNow + (change.value == STARTS and skills.get(id).rests / pace or 0)
        end
    end
end)

events.listen(events.SCENE_CHANGE, function() setPace(1) end)

return hero
