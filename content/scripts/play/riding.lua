-- The hero on horseback: alone, with a guest behind him, or behind another rider, who leads then.
local beings = require("beings")
local blessings = require("play.blessings")
local hint = require("ui.hint")
local press = require("play.press")
local server = require("server")
local texts = require("texts")

local wrapper = Kestrun.KxLuaWrapper
local RIDES = 1

-- Metres from a rider's middle to others, so that the horse doesn't stand in them.
local riding = { WIDTH = 2.2 }
-- Whether he is held on a seat behind somebody.
local isHeld = false

function riding.hasHorse() return (beings.hero().rideMagicId or 0) ~= 0 end

function riding.isOn(being) return being.rideId == RIDES or beings.isGuest(being) end

-- Somebody else who rides, and nobody sits behind him.
function riding.hasSeat(being)
    return being.kind == beings.PLAYER and being.rideId == RIDES and (being.driverId or 0) == 0
end

local function mount(own, wants)
    if not beings.isGuest(own) then wrapper.UpdateEntityProp(own.id, "rideId", wants and RIDES or 0) end
    server.ask("ride", { isRiding = wants }, function(reply)
        if reply.retcode ~= 0 then wrapper.UpdateEntityProp(own.id, "rideId", 0) end
    end)
end

function riding.getOff(own)
    if riding.isOn(own) then mount(own, false) end
end

-- He mounts, or gets off. That is seen at once; the server may say otherwise.
function riding.toggle()
    local wants = not riding.isOn(beings.hero())
    -- No horse carries a ram.
    if blessings.skill or wants and not riding.hasHorse() then
        press.refuse()
        if not blessings.skill then hint.show(texts.noHorse) end
        return false
    end
    return press.make({ isRide = true, from = press.MOVING, try = function(own) mount(own, wants) end })
end

-- Up behind somebody who has a seat.
function riding.join(being)
    press.make({ from = press.STANDING, try = function() server.ask("sitBehind", { eid = being.id }) end })
end

-- Each frame: a guest is where the horse is.
function riding.step()
    local own = beings.hero()
    if not own then return end
    local isBehind = beings.isGuest(own)
    if isBehind ~= isHeld then
        isHeld = isBehind
        wrapper.SetHeroLocked(isBehind)
    end
    local rider = isBehind and beings.all[own.driverId]
    if rider and beings.distance(own, rider) > 0 then wrapper.RolePosition(own.id, rider.x, rider.y, rider.z) end
end

return riding
