-- The camera looks into the hollow from everywhere, also from within its rock: all that doesn't lie behind the air of the hero's room
-- is left out. This tells the rock where that is, where he stands, and where his foe.
local beings = require("beings")
local cairn = require("hollow.cairn")
local camera = require("play.camera")
local curtain = require("ui.curtain")
local events = require("events")
local place = require("place")
local routines = require("routines")

-- The air of the way up to the evening, of the chamber and of the hall: between which values of z nothing but the room itself lies,
-- how high nothing hangs, and how far from its middle its wall begins.
local ROOMS = { { -45, -21.3, 8, 6.4 }, { -17.8, 10.2, 10, 14.6 }, { 14.2, 35.5, 7, 8.6 } }
-- Seconds until another room is seen too, or nothing is left of it.
local FADING = 0.35
local NOWHERE, WHOLE = { 0, 0, 0, 0 }, { 1, 1, 1, 0 }

-- All vaults are higher than this: a camera above it looks in from outside, too. What hangs from them is drawn up by so many metres
-- then, out of the picture.
local LOW, UP = 7, 5

-- The chamber is round, the others go on along z, and the way up leads aside and has an ever higher vault, as `FindAir` in
-- rock.shader has it.
local WAY, CHAMBER, MIDDLE = ROOMS[1], ROOMS[2], -4
local ASIDE, HIGHER = 0.175, 0.15

-- Where the camera comes so near to the end of the air, what lies there begins to fade.
local NEAR = 1

-- How far outside of it a place is; less than 0 within it.
local function findOutside(room, place)
    local x, y, z = place.X, place.Y, place.Z
    if room == WAY then x, y = x + ASIDE * (z - room[2]), y + HIGHER * (z - room[2]) end
    if room == CHAMBER then return math.max(y - room[3], math.sqrt(x ^ 2 + (z - MIDDLE) ^ 2) - room[4]) end
    return math.max(y - room[3], room[1] - z, z - room[2], math.abs(x) - room[4])
end

-- Who stands in an opening is still where he was. Who appears there is in the room before it, as seen from the hall.
local function find(hero, last)
    for at, room in ipairs(ROOMS) do
        if hero.z < room[2] then
            local beyond = ROOMS[at - 1]
            return hero.z <= room[1] and last == beyond and beyond or room
        end
    end
    return ROOMS[#ROOMS]
end

-- Who stands in an opening sees the room on its other side, too.
local function across(hero, room)
    for i = 2, #ROOMS do
        local far, near = ROOMS[i - 1], ROOMS[i]
        if hero.z >= far[2] and hero.z <= near[1] then return room == far and near or far end
    end
end

local function tell(name, room) Engine.Graphics.SetGlobal(name, Engine.Vector4(table.unpack(room))) end

local isOn = {}

-- Who shows each material that fades then.
local FADES = { "walls", "sill" }

local function switch(keyword, on)
    if isOn[keyword] == on then return end
    isOn[keyword] = on
    Engine.Graphics.SetGlobalKeyword(keyword, on)
    if keyword ~= "OUTSIDE" then return end
    for _, name in ipairs(FADES) do
        local part = Engine.SceneObject.Find("map/hollow/" .. name)
        if not IsNull(part) then part:GetComponent(Engine.MeshRenderer).SharedMaterial:Set("_Fades", on and 1 or 0) end
    end
end

-- Who walks there stands in the same shade as the rock beside him. His colours are brighter: so much of the evening is enough.
local EVENING = 0.65

local function shade()
    local rock = Engine.SceneObject.Find("map/hollow/walls"):GetComponent(Engine.MeshRenderer).SharedMaterial
    for name, left in pairs({ Arch = EVENING, Mouth = 1 }) do
        local opening = rock:GetVector("_" .. name)
        tell("_Sun" .. name, { opening.X, opening.Y, opening.Z, left })
    end
end

-- Single stones go when they stand before the hero. So that they do it softly, and none is half there while nobody moves, they are
-- told where camera and hero stand, and stood at some moments before: so many, so many seconds apart.
local SIGHTS, APART = 8, 0.05
local sights, told, isMoving = {}, {}, false

-- While nothing moves there is nothing to remember or to tell, and no garbage.
local function look(eye, hero)
    local now, at, last = Engine.Time.RealNow, 1, sights[1] or NOWHERE
    local x, z = eye.X, eye.Z
    if x ~= last[1] or z ~= last[2] or hero.x ~= last[3] or hero.z ~= last[4] then
        table.insert(sights, 1, { x, z, hero.x, hero.z, time = now })
    end
    local since = now % APART
    for i = 0, SIGHTS - 1 do
        while sights[at + 1] and now - sights[at].time < since + i * APART do at = at + 1 end
        if sights[at] ~= told[i] then
            tell("_Sight" .. i, sights[at])
            told[i] = sights[at]
        end
    end
    for i = #sights, at + 1, -1 do sights[i] = nil end
    -- The oldest goes as the newest comes.
    local moves = told[0] ~= told[SIGHTS - 1]
    if moves or isMoving then Engine.Graphics.SetGlobal("_SightShare", moves and since / APART or 0) end
    isMoving = moves
end

-- Stones that fade are drawn over whoever stands behind them: by copies, each kind in a later part of the frame. They are there only
-- while some may fade.
local COPIED = { stone = 2110, rubble = 2110, sign = 2111 }

local function copyStones()
    local rock, copies, materials = Engine.SceneObject.Find("map/hollow").Transform, Engine.SceneObject("fading"), {}
    copies.Transform.Parent = rock.Parent
    for at = 0, rock.ChildCount - 1 do
        local stone = rock:GetChild(at).SceneObject
        local queue = COPIED[stone.Name:match("^%a+")]
        if queue then
            local renderer = Engine.SceneObject.Copy(stone, copies.Transform):GetComponent(Engine.MeshRenderer)
            if not materials[queue] then
                local material = Engine.Material(renderer.SharedMaterial)
                material.Queue = queue
                material:Set("_Fades", 1)
                material:Set("_Cull", 2)
                materials[queue] = material
            end
            renderer.SharedMaterial = materials[queue]
        end
    end
    return copies
end

local function forget()
    sights, told = {}, {}
    for i = 0, SIGHTS - 1 do tell("_Sight" .. i, NOWHERE) end
end

-- Where the way from the hero to the camera leaves the opening in which he stands: by so much beside its middle.
local function findEnd(eye, hero, far, near)
    local z = eye.Z - hero.z
    if z == 0 then return hero.x end
    return hero.x + (eye.X - hero.x) * math.max(0, math.min(((z > 0 and near or far) - hero.z) / z, 1))
end

-- Of the arch around him that half goes which is before him, and all of it for who looks from high above; so do the bars in it before
-- the camera gets between them. Gives a function that hears between which rooms he stands, if he does, and how long the last frame was.
local CORNER, STEEP, CLOSE = 0.8, 0.45, 1

local function fade(part, isGone, step) return math.max(0, math.min(1, part + (isGone and -step or step))) end

local function arches()
    local rock = Engine.SceneObject.Find("map/hollow/walls"):GetComponent(Engine.MeshRenderer).SharedMaterial
    local arch, mouth = rock:GetVector("_Arch"), rock:GetVector("_Mouth")
    local left, right, bars, wasThere = 1, 1, 1, false
    return function(eye, hero, room, other, passed)
        local step, beside, isHigh, grate = passed / FADING, 0, false, bars
        if other then
            local far, near = math.min(room[2], other[2]), math.max(room[1], other[1])
            local side, opening = findEnd(eye, hero, far, near), far < 0 and arch or mouth
            if math.abs(side) > opening.Y - CORNER then beside = side end
            isHigh = eye.Y - 3 > STEEP * beings.distance(hero, { x = eye.X, z = eye.Z })
            local before = (eye.Z - opening.X) * (opening.X < MIDDLE and 1 or -1)
            grate = fade(bars, before < CLOSE, wasThere and step or 1)
        end
        local less, more = fade(left, isHigh or beside < 0, step), fade(right, isHigh or beside > 0, step)
        if less ~= left or more ~= right or grate ~= bars then tell("_Arches", { less, more, grate, 0 }) end
        left, right, bars, wasThere = less, more, grate, other ~= nil
    end
end

-- Frames in which the hero comes, while the view is closed.
local ARRIVING = 6

-- What hangs from the chamber's vault would float before whoever looks down. Gives a function that hears how high the camera is.
local function spikes()
    local hanging, drawn = Engine.SceneObject.Find("map/hollow/spikes"), 0
    return function(height, passed)
        -- A story cuts from one place to another.
        local step, isHigh = camera.isFilming() and 1 or passed / FADING, height >= LOW
        local next = math.max(0, math.min(1, drawn + (isHigh and step or -step)))
        if next == drawn then return end
        drawn = next
        hanging:SetActive(drawn < 1)
        hanging.Transform.LocalPosition = Engine.Vector3(0, UP * drawn * drawn, 0)
    end
end

-- After its fall the Old Cairn is another being.
local function findHeap()
    for _, being in pairs(beings.all) do
        if beings.isGuardian(being) then return being end
    end
end

-- The heap in the chamber is no part of the rock: from outside another room it's seen only through the opening between. Gives a
-- function that hears where the camera is, and outside of which room.
local HEAP = { "body", "shine" }

local function heap()
    local rock = Engine.SceneObject.Find("map/hollow/walls"):GetComponent(Engine.MeshRenderer).SharedMaterial
    local arch, mouth = rock:GetVector("_Arch"), rock:GetVector("_Mouth")
    local id, isShown
    return function(eye, room)
        local own, show = findHeap(), true
        if not own then return end
        if room ~= CHAMBER then
            local opening = room == WAY and arch or mouth
            local part = (opening.X - eye.Z) / (own.z - eye.Z)
            show = part > 0 and math.abs(eye.X + (own.x - eye.X) * part) < opening.Y + 1
        end
        if own.id == id and show == isShown then return end
        local model = Engine.SceneObject.Find("cairn")
        -- It comes a little later than the being.
        if IsNull(model) then return end
        for _, part in ipairs(HEAP) do model.Transform:Find(part).SceneObject:SetActive(show) end
        id, isShown = own.id, show
    end
end

local watching

-- Each frame, until the place has gone with its camera.
local function watch()
    shade()
    local eye, room, foe = Engine.Camera.Main, nil, nil
    -- The room that he has left or stands before, and how much of it is seen.
    local other, share, last, shown = nil, 0, Engine.Time.RealNow, nil
    -- How far outside of both the camera stands.
    local away, awayLeft
    -- The rock around all rooms, which nobody sees from inside.
    local mountain, draw, show, open = Engine.SceneObject.Find("map/hollow/mountain"), spikes(), heap(), arches()
    local copies = copyStones()
    -- What the rock looks like then is made ready while nobody sees the place yet, once the hero has brought his light.
    for _ = 1, ARRIVING do routines.wait() end
    for looks = 1, 4 do
        switch("LEAVES", looks & 1 ~= 0)
        switch("OUTSIDE", looks > 1)
        switch("EXACT", looks == 4)
        curtain.rehearse(eye)
        routines.wait()
    end
    while not IsNull(eye) do
        if foe or cairn.foe() then
            foe = cairn.foe()
            tell("_FoePos", foe and { foe.x, foe.y, foe.z, 1 } or NOWHERE)
        end
        local hero = beings.hero()
        if hero then look(eye.Transform.Position, hero) end
        local found = hero and find(hero, room) or room
        if found ~= room then
            other, share, room = room or found, 1, found
            tell("_HeroRoom", room)
            tell("_LeftRoom", other)
        end
        local beyond = hero and across(hero, room)
        if beyond and beyond ~= other then
            other, share = beyond, 0
            tell("_LeftRoom", other)
        end
        local now = Engine.Time.RealNow
        draw(eye.Transform.Position.Y, now - last)
        if hero then open(eye.Transform.Position, hero, room, beyond, now - last) end
        share, last = math.max(0, math.min(1, share + (beyond and now - last or last - now) / FADING)), now
        if share ~= shown then Engine.Graphics.SetGlobal("_LeftShare", share) end
        shown = share
        local canFade = isMoving or share > 0 and share < 1
        if copies.ActiveSelf ~= canFade then copies:SetActive(canFade) end
        local own = room and findOutside(room, eye.Transform.Position) or 0
        local left = other and findOutside(other, eye.Transform.Position) or 0
        if own ~= away or left ~= awayLeft then tell("_Outside", { own, left, 0, 0 }) end
        away, awayLeft = own, left
        -- Only then the rock looks what there is to hide, which takes time.
        local isInside = room ~= nil and (own < -NEAR or share == 1 and left < -NEAR)
        local leaves, isOutside = share > 0 and not camera.isFilming(), room ~= nil and not camera.isFilming() and not isInside
        switch("LEAVES", leaves)
        switch("OUTSIDE", isOutside)
        -- Its triangles are large.
        switch("EXACT", isOutside and not leaves and room == WAY)
        if mountain.ActiveSelf == isInside then mountain:SetActive(not isInside) end
        local isAcross = share > 0 and other == CHAMBER
        show(eye.Transform.Position, isOn.OUTSIDE and not isAcross and room or CHAMBER)
        routines.wait()
    end
end

local function leave()
    if watching then routines.stop(watching) end
    watching = nil
    switch("LEAVES", false)
    switch("OUTSIDE", false)
    switch("EXACT", false)
    tell("_HeroRoom", NOWHERE)
    tell("_Arches", WHOLE)
    tell("_FoePos", NOWHERE)
    tell("_SunArch", NOWHERE)
    tell("_SunMouth", NOWHERE)
    forget()
end

events.listen(events.SCENE_OPENED, function()
    leave()
    if place.id == place.HOLLOW then watching = routines.start(function()
        watch()
        leave()
    end) end
end)
events.listen(events.SCENE_CHANGE, leave)
-- Whoever logged out there, or lost his connection, comes back with new scripts: what the old ones told is still in force.
leave()
