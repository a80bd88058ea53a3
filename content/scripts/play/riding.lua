-- The hero on horseback: alone, with a guest behind him, or behind another rider, who leads then.
local beings = require("beings")
local blessings = require("play.blessings")
local hero = require("play.hero")
local hint = require("ui.hint")
local server = require("server")
local sitting = require("play.sitting")
local texts = require("texts")

local wrapper = Kestrun.KxLuaWrapper
local RIDES, BEHIND = 1, 2

-- Metres from a rider's middle to others, so that the horse doesn't stand in them.
local riding = { WIDTH = 2.2 }
-- Whether he is held on a seat behind somebody.
local isHeld = false

function riding.isGuest(being) return (being.driverId or 0) ~= 0 and being.passengerId == BEHIND end

function riding.hasHorse() return (beings.hero().rideMagicId or 0) ~= 0 end

function riding.isOn(being) return being.rideId == RIDES or riding.isGuest(being) end

-- Somebody else who rides, and nobody sits behind him.
function riding.hasSeat(being)
    return being.kind == beings.PLAYER and being.rideId == RIDES and (being.driverId or 0) == 0
end

local function toggle()
    local own = beings.hero()
    local wants = not riding.isOn(own)
    -- No horse carries a ram, or a shade.
    if blessings.skill or beings.isFallen(own) then
        hero.refuse()
        return
    end
    if wants and not riding.hasHorse() then
        hero.refuse()
        hint.show(texts.noHorse)
        return
    end
    if not riding.isGuest(own) then wrapper.UpdateEntityProp(own.id, "rideId", wants and RIDES or 0) end
    server.ask("ride", { isRiding = wants }, function(reply)
        if reply.retcode ~= 0 then wrapper.UpdateEntityProp(own.id, "rideId", 0) end
    end)
end

-- He mounts, or gets off. That is seen at once; the server may say otherwise.
function riding.toggle() sitting.before(toggle) end

-- Up behind somebody who has a seat.
function riding.join(being) server.ask("sitBehind", { eid = being.id }) end

-- Each frame: a guest is where the horse is.
function riding.step()
    local own = beings.hero()
    if not own then return end
    local isBehind = riding.isGuest(own)
    if isBehind ~= isHeld then
        isHeld = isBehind
        wrapper.SetHeroLocked(isBehind)
    end
    local rider = isBehind and beings.all[own.driverId]
    if rider and beings.distance(own, rider) > 0 then wrapper.RolePosition(own.id, rider.x, rider.y, rider.z) end
end

return riding
