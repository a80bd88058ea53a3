-- Kites on their lines: whoever takes hold of one is lifted up to the ridge.
local beings = require("beings")
local place = require("place")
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
    if riding.isOn(beings.hero()) then riding.toggle() end
    wrapper.AddEffectToScene(UPDRAFT, thing.x, thing.y, thing.z, UPDRAFT, true)
    wrapper.RoleJump(beings.heroId, home.data.jumpId)
    sounds.play("blessing")
    return true
end

return kites
