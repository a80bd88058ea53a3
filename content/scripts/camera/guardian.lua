-- Who guards a place is seen whole, below the bar with his life, and so is the red ground around the hero.
local guardian = {
    WIDER = 0.3, -- part of the way that the camera is farther away
    BEATEN = 0.2, -- the same once more, while the hero lies before him
    STEEPER = 9, -- degrees more that it looks down
}
local BAR = 0.11 -- part of the picture's height that the bar covers
local HEAD = 5.8 -- metres above his feet where his head ends
local FEET = 0.1 -- part of the picture's height above which the hero's feet stay
-- Where head and feet don't fit between, it goes back.
local FARTHER = 0.6 -- part of the way, at most
local STEP = 0.05 -- and from one try to the next

-- Between which angles it looks down from a place where the bar doesn't hide his head and the hero stays in the picture; the first is
-- the smaller one where they don't fit into it. Then how much that matters: not for whom it doesn't see, or who stands before the hero.
local function findTilts(view, guard, x, y, z, turn)
    local eye, east, north = Engine.Camera.Main, math.sin(turn), math.cos(turn)
    local half, foeX, foeZ = math.tan(math.rad(eye.FieldOfView / 2)), guard.x - x, guard.z - z
    local hero, foe = (view.x - x) * east + (view.z - z) * north, foeX * east + foeZ * north
    if foe <= hero / 2 then return 0, 0, 0 end
    local most = math.atan(y - guard.y - HEAD, foe) + math.atan((1 - 2 * BAR) * half)
    local least = math.atan(y - view.y, hero) - math.atan((1 - 2 * FEET) * half)
    local aside = math.abs(foeX * north - foeZ * east) / foe / half / eye.Aspect
    return most, least, math.max(0, math.min(1, 2 * foe / hero - 1, 4 - 3 * aside))
end

-- By which part of the way it goes back until both fit into the picture. The camera says by "aim" and "stand" where it would be.
function guardian.findFarther(view, guard, aim, stand)
    local before, found = view.farther, 0
    for farther = 0, FARTHER, STEP do
        view.farther, found = farther, farther
        local distance, turn, tilt = aim()
        local x, y, z = stand(distance * view.room, turn, tilt)
        local most, least, part = findTilts(view, guard, x, y, z, turn)
        if part == 0 or least <= most then break end
    end
    view.farther = before
    return found
end

-- From high above it looks up a little, to see his head: gives how much it looks down then.
function guardian.showHead(view, guard, x, y, z, turn, tilt)
    if view.fighting < 0.01 then return tilt end
    local most, least, part = findTilts(view, guard, x, y, z, turn)
    return tilt - math.max(0, tilt - math.max(most, least)) * view.fighting * part
end

return guardian
