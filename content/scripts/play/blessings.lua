-- The buffs that the hero has. Banner stones bless whoever touches them.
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
-- Degrees a second by which he turns to a stone.
local TURN = 500
-- Small pictures, by the rows of "buff".
local PICTURES = {
    [101] = "tailwind", [102] = "weight", [103] = "ram", [104] = "mist", [105] = "hands", [201] = "stunned", [202] = "frozen",
}

-- Seconds until one has changed the hero.
local BEGINS = 0.1

-- "all" are the hero's buffs, in the order in which they came: each with its row's id, its picture, how long it lasts, and when it
-- ends.
local blessings = { all = {}, version = 0 }

-- The row of the beast whose shape he has; nil in his own.
function blessings.getMonsterShape()
    local own = Kestrun.SceneHelper.GetHeroData()
    return own and own.cosPlayData.monsterID > 0 and tables.row("monster", own.cosPlayData.monsterID) or nil
end

function blessings.touchStone(stone)
    actions.start({
        from = actions.STANDING,
        try = function(own)
            wrapper.FaceToPoint(own.id, stone.x, own.y, stone.z, true, TURN)
            server.request("touch", { eid = stone.id }, function(reply)
                if reply.retcode == 0 then sounds.play("blessing") end
            end)
        end,
    })
end

local function find(all, id)
    for _, blessing in ipairs(all) do
        if blessing.id == id then return blessing end
    end
end

-- By how many percent he is faster than without them.
local function measure()
    local own = Kestrun.SceneHelper.GetHeroData()
    local figures = own and own.coreProp
    return own and math.floor((figures:GetFloatProp("speed", true) / figures:GetFloatProp("speed", false) - 1) * 100 + 0.5) or 0
end

-- Says what one has that is new to him.
local function explain(blessing)
    local words = texts.blessings[blessing.id]
    if not words then return end
    routines.start(function()
        routines.wait(BEGINS)
        words = words:format(measure())
        -- A stone gives it in place of what the last one gave.
        messages.add(texts.blessed:format(messages.getIcon(blessing.picture), blessing.name, words), blessing.lasts, "blessing")
    end)
end

local function forget() blessings.all, blessings.version = {}, blessings.version + 1 end

data.listen(data.HERO_BUFFS, function(record)
    local now, before = Engine.Time.ExactNow, blessings.all
    forget()
    for place = 1, record.count, 4 do
        local id, passed, lasts = record[tostring(place)], record[tostring(place + 1)], record[tostring(place + 2)]
        if PICTURES[id] then
            local name = texts.called(tables.row("buff", id).name)
            table.insert(blessings.all, { id = id, picture = PICTURES[id], name = name, lasts = lasts, ends = now + lasts - passed })
            if not find(before, id) then explain(blessings.all[#blessings.all]) end
        end
    end
end)

-- He leaves them behind.
events.listen(events.HERO_REMOVED, forget)

return blessings
