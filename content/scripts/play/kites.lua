-- Kites on their lines: whoever takes hold of one is lifted up to the ridge.
local beings = require("beings")
local place = require("place")
local press = require("play.press")
local riding = require("play.riding")
local sounds = require("sounds")

local wrapper = Kestrun.KxLuaWrapper
local KITE = "JumpBlock"
-- The wind that lifts all around.
local UPDRAFT = 15

local kites = {}

-- False when it isn't one. The client tells the server.
function kites.take(thing)
    local home = place.inhabitants().doodad[tostring(thing.home)]
    if not home or home.type ~= KITE then return false end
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
