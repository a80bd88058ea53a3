-- What the player lets his hero do.
local aim = require("play.aim")
local entities = require("entities")
local blessings = require("play.blessings")
local data = require("data")
local events = require("events")
local misses = require("play.misses")
local actions = require("play.actions")
local skills = require("skills")
local texts = require("texts")
local walls = require("play.walls")

local wrapper = Kestrun.KxLuaWrapper
local ROLL, NOBODY = 1, -1
-- Metres from a place at which he is there.
local THERE = 0.1
-- What has happened to a skill's rest: it begins, or all go by faster.
local STARTS, HURRIES = 1, 2

local hero = {}
-- Where he is led by keys or stick, and whether a wall holds him.
local stickX, stickZ, isHeld = 0, 0, false
-- When skills have rested, by their ids, and how much faster than time that goes.
local rested, pace = {}, 1

-- In a direction on the ground, as long as it isn't told otherwise; (0, 0) stops him. Whatever comes in between, the client goes on
-- with it afterwards. Before a wall he only looks that way.
function hero.steer(x, z)
    local wasHeld = isHeld
    isHeld = walls.update(entities.getHero(), x, z)
    if x == stickX and z == stickZ and isHeld == wasHeld then return end
    stickX, stickZ = x, z
    if not isHeld then
        wrapper.JoystickControl(x, 0, z)
        return
    end
    if not wasHeld then wrapper.JoystickControl(0, 0, 0) end
    local own = entities.getHero()
    wrapper.FaceToPoint(own.id, own.x + x, own.y, own.z + z, false, 0)
end

function hero.isSteered() return stickX ~= 0 or stickZ ~= 0 end

function hero.walkTo(x, y, z)
    local place = { x = x, z = z }
    return actions.start({
        isWay = true,
        try = function(own) wrapper.RoleMove(own.id, x, y, z, 0, false) end,
        shows = function(own) return own.state == entities.RUNNING or entities.getDistance(own, place) < THERE end,
    })
end

-- At once, by the degrees of the camera.
function hero.turnTo(degrees)
    local own, turn = entities.getHero(), math.rad(degrees)
    wrapper.FaceToPoint(own.id, own.x + math.sin(turn), own.y, own.z + math.cos(turn), false, 0)
end

function hero.stop() wrapper.RoleStop(entities.heroId) end

-- The skill of a key, or nil. In another shape he has one, the last of its beast's.
function hero.getSkill(number)
    local beast = blessings.getMonsterShape()
    if beast then
        local all = beast.skillIds
        return number == 1 and all and #all > 0 and skills.get(all[#all - 1]) or nil
    end
    local own = entities.getHero()
    return own and skills.getHeroSkills(own.calling)[number]
end

-- For how many seconds a skill still rests. They may be shorter than others.
function hero.getCooldown(skill)
    return skill and math.max(0, (rested[skill.id] or 0) - Engine.Time.ExactNow) * pace or 0
end

local function setPace(faster)
    local now = Engine.Time.ExactNow
    for id, time in pairs(rested) do rested[id] = now + (time - now) * pace / faster end
    pace = faster
end

function hero.canUseSkill(number)
    local skill = hero.getSkill(number)
    return skill and not entities.isDefeated(entities.getHero()) and hero.getCooldown(skill) == 0
end

-- Strikes with the skill of a key, towards somebody or where he looks. Some have a second blow, which follows by itself while
-- nobody leads him; after one into the air only if it was aimed there.
function hero.useSkill(number, entity, isAimed)
    local skill, other
    return actions.start({
        try = function(own)
            -- Meanwhile he may have taken another shape.
            skill = hero.getSkill(number)
            if not skill then
                actions.cancel()
                actions.refuse()
                return
            end
            -- A buff may have put another one in its place.
            other = Kestrun.SceneHelper.GetHeroData().gestData:GetSkill(skill.id)
            local x, z = 0, 0
            if entity then x, z = entity.x - own.x, entity.z - own.z end
            local isWhole = (entity ~= nil or isAimed == true) and not hero.isSteered()
            wrapper.RoleSkill(own.id, skill.id, x, 0, z, 1, entity and entity.id or NOBODY, isWhole)
        end,
        shows = function(own)
            return (own.skill or 0) ~= 0 and (own.skill == other or skills.get(own.skill).first == skill.id)
        end,
        begun = function(own)
            if not entity then return end
            wrapper.FaceToPoint(own.id, entity.x, own.y, entity.z, false, 0)
            aim(skill, entity)
            misses.watch(entity)
        end,
    })
end

-- No beast rolls.
function hero.roll()
    if blessings.getMonsterShape() then
        actions.refuse(texts.beast)
        return false
    end
    return actions.start({
        try = function(own) wrapper.RoleSlide(own.id, ROLL) end,
        shows = function(own) return own.state == entities.ROLLING end,
    })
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

events.listen(events.HERO_REMOVED, function() setPace(1) end)
-- Another one knows nothing of the stick yet.
events.listen(events.ENTITY_ADDED, function(id)
    if id == entities.heroId then stickX, stickZ, isHeld = 0, 0, false end
end)

return hero
