-- What the player lets his hero do. Whatever can't be done now is answered by a sound.
local beings = require("beings")
local data = require("data")
local events = require("events")
local skills = require("skills")
local sounds = require("sounds")

local wrapper = Kestrun.KxLuaWrapper
local STARTS = 1

local hero = {}
-- Where he is led by keys or stick.
local stickX, stickZ = 0, 0
-- By the skills' ids: for how long they rest, and when they have rested.
local rests, rested = {}, {}
for _, own in ipairs(skills) do
    for _, skill in ipairs(own) do rests[skill.id] = skill.rest end
end

-- In a direction on the ground, as long as it isn't told otherwise; (0, 0) stops him.
function hero.steer(x, z)
    if x == stickX and z == stickZ then return end
    stickX, stickZ = x, z
    wrapper.JoystickControl(x, 0, z)
end

function hero.isSteered() return stickX ~= 0 or stickZ ~= 0 end

function hero.walkTo(x, y, z) wrapper.RoleMove(beings.heroId, x, y, z, 0, false) end

function hero.stop() wrapper.RoleStop(beings.heroId) end

-- The skill of a key, or nil.
function hero.skill(number)
    local own = beings.hero()
    return own and skills[own.calling] and skills[own.calling][number]
end

-- For how many seconds a skill still rests.
function hero.rest(skill)
    return skill and math.max(0, (rested[skill.id] or 0) - Engine.Time.ExactNow) or 0
end

-- "Not yet."
function hero.refuse() sounds.play("error") end

-- He only walks so far.
function hero.use() hero.refuse() end
function hero.roll() hero.refuse() end
function hero.ride() hero.refuse() end
function hero.gesture() hero.refuse() end

-- The client tells that a skill rests from now on, but not for how long.
data.listen(data.HERO, function(record)
    for at = 0, #(record.skillCds or "") - 1 do
        local change = record.skillCds[at]
        local id = math.tointeger(tonumber(change.key))
        if id then rested[id] = Engine.Time.ExactNow + (change.value == STARTS and rests[id] or 0) end
    end
end)

-- Who plays alone comes on his mount, but begins on foot.
events.listen(events.BEING_CAME, function(id)
    if id == beings.heroId and not Kestrun.GlobalConstant.IS_NETWORK then wrapper.UpdateEntityProp(id, "rideId", 0) end
end)

return hero
