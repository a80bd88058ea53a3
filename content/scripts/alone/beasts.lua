-- The beasts of a player who plays alone, as the server leads them for all others: they graze about their homes, strike back
-- at whoever struck them, and run home when he is gone or has led them too far away.
local beings = require("beings")
local skills = require("skills")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
-- Of a beast's usual speed, while it grazes, and of its skill's reach, from where it strikes.
local STROLL, NEAR = 0.4, 0.8
local ROAM, LEASH, PAUSE = tables.parameter("beastRoam"), tables.parameter("beastLeash"), tables.parameter("beastPause")

local beasts = {}
-- By id: its home, skill and speed, its foe, and when it does something again.
local minds = {}

local function now() return Engine.Time.ExactNow end

local function restAt(mind) mind.rested = now() + PAUSE * (0.5 + math.random()) end

local function walk(beast, x, y, z, part)
    wrapper.RoleSpeed(beast.id, minds[beast.id].speed * part)
    wrapper.RoleMove(beast.id, x, y, z, 0, false)
end

local function turnOn(beast, foe)
    minds[beast.id].foe = foe
    -- It gets its life back while it doesn't fight.
    wrapper.RoleFightState(beast.id, foe ~= nil)
end

local function graze(beast, mind)
    if now() < mind.rested then return end
    local angle, away = math.random() * 2 * math.pi, math.random() * ROAM
    walk(beast, mind.x + math.sin(angle) * away, mind.y, mind.z + math.cos(angle) * away, STROLL)
    restAt(mind)
end

local function fight(beast, mind)
    local foe, skill = mind.foe, mind.skill
    if beings.all[foe.id] ~= foe or foe.isDead or beings.distance(beast, mind) > LEASH then
        turnOn(beast, nil)
        walk(beast, mind.x, mind.y, mind.z, 1)
        restAt(mind)
    elseif now() < mind.rested then
        return
    elseif beings.distance(beast, foe) > skill.reach * NEAR then
        walk(beast, foe.x, foe.y, foe.z, 1)
    else
        wrapper.RoleStop(beast.id)
        wrapper.RoleSkill(beast.id, skill.id, foe.x - beast.x, 0, foe.z - beast.z, 1, foe.id, false)
        mind.rested = now() + skill.rests
    end
end

-- Each frame.
function beasts.step()
    for id, mind in pairs(minds) do
        local beast = beings.all[id]
        if beast and not beast.isDead then
            if mind.foe then fight(beast, mind) else graze(beast, mind) end
        end
    end
end

function beasts.struck(id, hitter)
    local beast, mind = beings.all[id], minds[id]
    if mind and not mind.foe and hitter then turnOn(beast, hitter) end
end

function beasts.enter(being)
    local skill = skills.get(tables.row("monster", being.row).skillIds[0])
    minds[being.id] = { x = being.x, y = being.y, z = being.z, speed = being.speed, skill = skill }
    restAt(minds[being.id])
end

function beasts.leave(id) minds[id] = nil end

return beasts
