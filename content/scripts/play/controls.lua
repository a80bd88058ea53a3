-- Keys and mouse over the open valley. Each press is answered in its frame.
local beings = require("beings")
local camera = require("play.camera")
local events = require("events")
local ground = require("ground")
local hero = require("play.hero")

local input, key = Engine.Input, Engine.Key
local LEFT, MOUSE = 0, -1
-- Degrees in a second by which a running hero turns.
local TURN = 720

local controls = {}
-- Degrees, while keys lead the hero.
local heading
local touched

local function isHeld(code) return input.GetKey(code) and 1 or 0 end

-- Who runs turns round a bend, however suddenly the keys change.
local function turnTo(aim)
    if not heading then return aim end
    local way = (aim - heading + 180) % 360 - 180
    local most = TURN * Engine.Time.RealDelta
    return heading + math.max(-most, math.min(way, most))
end

local function walkByKeys()
    local right, up = isHeld(key.D) - isHeld(key.A), isHeld(key.W) - isHeld(key.S)
    if right == 0 and up == 0 then
        controls.release()
        return
    end
    local x, z = camera.direction(right, up)
    heading = turnTo(math.deg(math.atan(x, z)))
    hero.steer(math.sin(math.rad(heading)), math.cos(math.rad(heading)))
end

local function point(screen)
    touched = nil
    Kestrun.KxLuaWrapper.TouchScene(screen.X, screen.Y, 0)
    if touched then return end
    local place = ground.at(screen)
    if place then hero.walkTo(place.X, place.Y, place.Z) end
end

events.listen(events.BEING_TOUCHED, function(id) touched = beings.all[id] end)

-- The keys go elsewhere.
function controls.release()
    heading = nil
    hero.steer(0, 0)
end

-- Each frame in which no window lies over the valley.
function controls.step()
    if not beings.hero() then return end
    walkByKeys()
    local isOverWindow = Engine.EventSystem.Current:IsPointerOver(MOUSE)
    if isOverWindow then return end
    if input.Scroll.Y ~= 0 then camera.zoom(input.Scroll.Y) end
    if input.GetMouseButtonDown(LEFT) then point(input.MousePosition) end
end

return controls
