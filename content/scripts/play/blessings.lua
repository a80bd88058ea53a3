-- The hero's buffs that the player sees. Most of them are blessings of banner stones, which the hero can touch.
local data = require("data")
local events = require("events")
local messages = require("messages")
local actions = require("play.actions")
local routines = require("routines")
local server = require("server")
local sounds = require("sounds")
local tables = require("tables")
local texts = require("texts")

local wrapper = Kestrun.KxLuaWrapper
-- Degrees per second with which the hero turns to a stone.
local TURN_SPEED = 500
-- The icons of buffs, by their rows in the table "buff". Other buffs aren't shown.
local ICONS = {
    [101] = "tailwind", [102] = "weight", [103] = "ram", [104] = "mist", [105] = "hands", [201] = "stunned", [202] = "frozen",
}
-- Seconds until a new buff has changed the hero's properties.
local EFFECT_DELAY = 0.1
-- The client sends the buffs as a list with this many values for each one: its ID, the seconds since its start, its
-- duration, and how many times it was added.
local VALUES_PER_BUFF = 4

-- "all" has the hero's buffs from the oldest to the newest. Each one has "id", "icon", "name", "duration", and
-- "endTime". The version changes together with the list.
local blessings = { all = {}, version = 0 }

-- Returns the row of the monster into which the hero has been transformed, or nil.
function blessings.getMonsterShape()
    local hero = Kestrun.SceneHelper.GetHeroData()
    if not hero or hero.cosPlayData.monsterID <= 0 then return nil end
    return tables.row("monster", hero.cosPlayData.monsterID)
end

-- Lets the hero touch a banner stone, which gives a blessing.
function blessings.touchStone(stone)
    actions.start({
        allowedStates = actions.STANDING,
        try = function(hero)
            local isGradual = true
            wrapper.FaceToPoint(hero.id, stone.x, hero.y, stone.z, isGradual, TURN_SPEED)
            server.request("touch", { eid = stone.id }, function(reply)
                if reply.retcode == 0 then sounds.play("blessing") end
            end)
        end,
    })
end

local function hasBuff(list, id)
    for _, blessing in ipairs(list) do
        if blessing.id == id then return true end
    end
    return false
end

-- Returns by how many percent the hero is faster than without buffs.
local function getSpeedGain()
    local hero = Kestrun.SceneHelper.GetHeroData()
    if not hero then return 0 end
    local properties = hero.coreProp
    local factor = properties:GetFloatProp("speed", true) / properties:GetFloatProp("speed", false)
    return math.floor((factor - 1) * 100 + 0.5)
end

-- Tells the player what a new buff does.
local function explain(blessing)
    local text = texts.blessings[blessing.id]
    if not text then return end
    routines.start(function()
        routines.wait(EFFECT_DELAY)
        text = text:format(getSpeedGain())
        -- The blessing of a stone replaces the previous one, so the messages about them do the same.
        local topic = "blessing"
        messages.add(texts.blessed:format(messages.getIcon(blessing.icon), blessing.name, text), blessing.duration, topic)
    end)
end

local function clear() blessings.all, blessings.version = {}, blessings.version + 1 end

data.listen(data.HERO_BUFFS, function(record)
    local now, previous = Engine.Time.ExactNow, blessings.all
    clear()
    for first = 1, record.count, VALUES_PER_BUFF do
        local id, elapsed, duration = record[tostring(first)], record[tostring(first + 1)], record[tostring(first + 2)]
        if ICONS[id] then
            local name = texts.called(tables.row("buff", id).name)
            local blessing = { id = id, icon = ICONS[id], name = name, duration = duration, endTime = now + duration - elapsed }
            table.insert(blessings.all, blessing)
            if not hasBuff(previous, id) then explain(blessing) end
        end
    end
end)

events.listen(events.HERO_REMOVED, clear)

return blessings
