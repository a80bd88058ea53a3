-- Kites on their lines: whoever takes hold of one is lifted up to the ridge.
local beings = require("beings")
local place = require("place")
local press = require("play.press")
local riding = require("play.riding")
local sounds = require("sounds")
local ways = require("ways")

local wrapper = Kestrun.KxLuaWrapper
local KITE = "JumpBlock"
-- The wind that lifts all around.
local UPDRAFT = 15
-- Metres from which one takes hold of it.
local NEAR = 2

local kites = {}

local function find(thing)
    local home = place.inhabitants().doodad[tostring(thing.home)]
    return home and home.type == KITE and home or nil
end

-- Whether it flies before the eyes of a hero to whom only a long way leads down to its line.
function kites.isInTheWay(thing) return find(thing) ~= nil and not ways.isShort(beings.hero(), thing, NEAR) end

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
            wrapper.AddEffectToScene(UPDRAFT, thing.x, thing.y, thing.z, UPDRAFT, true)
            sounds.play("blessing")
        end,
    })
    return true
end

return kites
