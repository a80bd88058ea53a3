-- Kites on their lines: whoever takes hold of one is lifted up to the ridge.
local beings = require("beings")
local data = require("data")
local place = require("place")
local press = require("play.press")
local riding = require("play.riding")
local sounds = require("sounds")
local ways = require("ways")

local wrapper = Kestrun.KxLuaWrapper
local KITE = "JumpBlock"
-- The wind that lifts all around.
local UPDRAFT = 15
-- Metres from which one takes hold of it, and from which a friend has done so, who may be a step ahead.
local NEAR, AROUND = 2, 4

local kites = {}

local function find(thing)
    local home = place.inhabitants().doodad[tostring(thing.home)]
    return home and home.type == KITE and home or nil
end

-- Whether it flies before the eyes of a hero to whom only a long way leads down to its line.
function kites.isInTheWay(thing) return find(thing) ~= nil and not ways.isShort(beings.hero(), thing, NEAR) end

local function blow(thing) wrapper.AddEffectToScene(UPDRAFT, thing.x, thing.y, thing.z, UPDRAFT, true) end

-- False when it isn't one. The client tells the server.
function kites.take(thing)
    local home = find(thing)
    if not home then return false end
    press.make({
        from = press.STANDING,
        try = function(own)
            riding.getOff(own)
            wrapper.RoleJump(own.id, home.data.jumpId)
        end,
        shows = function(own) return own.state == beings.SOARS end,
        begun = function()
            blow(thing)
            sounds.play("blessing")
        end,
    })
    return true
end

data.listen(data.ENTITY, function(record)
    local being = record.state == beings.SOARS and beings.all[record.id]
    for _, thing in pairs(being and beings.all or {}) do
        if thing.kind == beings.DOODAD and find(thing) and beings.distance(being, thing) < AROUND then blow(thing) end
    end
end)

return kites
