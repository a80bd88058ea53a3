-- The camera looks into the hollow from everywhere, also from within its rock. One rule says what it sees then: a part of a wall or
-- vault is there while the camera stands before it, unless it hides the hero. It comes and goes whole.
local beings = require("beings")
local cairn = require("hollow.cairn")
local camera = require("play.camera")
local curtain = require("ui.curtain")
local events = require("events")
local place = require("place")
local routines = require("routines")

-- Seconds in which a part comes or goes.
local FADING = 0.35
-- The camera gets so near to it, and the hero so far beside or behind it before it hides him.
local CLOSE, BESIDE = 0.5, 1.5
-- What is seen through the gates in the ends of hall and way.
local VIEWS = { ["hall end"] = "morning view", ["way end"] = "evening view" }
-- From so steeply above one sees over walls, and those that stand so many metres on this side of the hero would show their upper ends.
local STEEP, NEARER = 0.45, 4
local NOWHERE = { 0, 0, 0, 0 }

local function tell(name, values) Engine.Graphics.SetGlobal(name, Engine.Vector4(table.unpack(values))) end

local function find(name) return Engine.SceneObject.Find("map/hollow/" .. name) end

local function isSteep(eye, hero) return eye.y - hero.y - 3 > STEEP * beings.distance(hero, eye) end

local function fade(left, isThere, step) return math.max(0, math.min(1, left + (isThere and step or -step))) end

-- Gives a function that hears whether something is to be there and how far it gets with that now, and says how much of it is there.
local function makePart(object)
    local renderer, left = object:GetComponent(Engine.MeshRenderer), 1
    local whole, fading = renderer.SharedMaterial, nil
    return function(isThere, step)
        local now = fade(left, isThere, step)
        if now == left then return left end
        if left == 1 then
            fading = Engine.Material(whole)
            fading:SetKeyword("COMES", true)
        end
        fading:Set("_Left", now)
        renderer.SharedMaterial = now == 1 and whole or fading
        object:SetActive(now > 0)
        left = now
        return left
    end
end

-- A part of a room's wall or vault looks to where all of the room is.
local function makeWall(object)
    local show, view = makePart(object), VIEWS[object.Name] and find(VIEWS[object.Name])
    local at, front, box = object.Transform.Position, object.Transform.Forward, object:GetComponent(Engine.MeshRenderer).Bounds
    local x, y, z, reach = front.X, front.Y, front.Z, math.max(box.Size.X, box.Size.Z) / 2 + BESIDE
    local start, middle = x * at.X + y * at.Y + z * at.Z, { x = box.Center.X, z = box.Center.Z }
    local function findBefore(who) return x * who.x + y * who.y + z * who.z - start end
    -- From another room the hero may be seen through it.
    local function hides(eye, hero, before)
        local own = findBefore(hero)
        if own > -BESIDE then return false end
        local part = own / (own - before)
        return beings.distance(middle, { x = hero.x + (eye.x - hero.x) * part, z = hero.z + (eye.z - hero.z) * part }) < reach
    end
    local function isNearer(eye, hero)
        local way, beyond = eye.x - hero.x, eye.z - hero.z
        return (middle.x - hero.x) * way + (middle.z - hero.z) * beyond > NEARER * beings.distance(hero, eye)
    end
    return function(eye, hero, isOpen, isHigh, step)
        local before = findBefore(eye)
        local isThere = before > CLOSE and not isOpen and not hides(eye, hero, before) and not (isHigh and isNearer(eye, hero))
        local left = show(isThere, step)
        -- It is larger than the gate.
        if view and view.ActiveSelf ~= (left == 1) then view:SetActive(left == 1) end
        return left
    end
end

-- The walls of each room, by what their names begin with.
local function findWalls()
    local rock, rooms = Engine.SceneObject.Find("map/hollow").Transform, { way = {}, chamber = {}, hall = {} }
    for at = 0, rock.ChildCount - 1 do
        local object = rock:GetChild(at).SceneObject
        local walls = rooms[object.Name:match("^%a+")]
        if walls then table.insert(walls, makeWall(object)) end
    end
    return rooms
end

-- Between which values of z the wall around each opening lies, with all that stands out from it.
local ARCH, MOUTH = { name = "arch", from = -21.9, to = -18.4 }, { name = "mouth", from = 11, to = 14.6 }
-- So near to its edge an opening shows too little. The wall has gone before the camera gets into it: so many metres ahead.
local EDGE, AHEAD = 0.8, 2.5

-- Of the wall around an opening that half goes through which the hero would be seen, or both where that is above it. So do the bars,
-- and before the camera gets between them. Gives a function that says how much is left of wall and bars, and whether some of it goes.
local function makeOpening(opening)
    local size = find("floor"):GetComponent(Engine.MeshRenderer).SharedMaterial:GetVector(opening.name == "arch" and "_Arch" or "_Mouth")
    local middle, wide, high, bars = size.X, size.Y - EDGE, size.Z, 1
    local less, more = makePart(find(opening.name .. " left")), makePart(find(opening.name .. " right"))
    -- Whether each half hides him where the way to the camera leads through the wall at such a part of it.
    local function hides(eye, hero, part)
        local x, y = hero.x + (eye.x - hero.x) * part, hero.y + (eye.y - hero.y) * part
        local isBeside = x * x + math.max(0, y - high) ^ 2 > wide * wide
        return isBeside and x < wide / 2, isBeside and x > -wide / 2
    end
    return function(eye, hero, step)
        local way = eye.z - hero.z
        if way == 0 then way = 0.001 end
        local a, b = (opening.from - hero.z) / way, (opening.to - hero.z) / way
        local start, stop = math.max(0, math.min(a, b)), math.min(1 + AHEAD / beings.distance(hero, eye), math.max(a, b))
        local hidesLess, hidesMore = false, false
        if start < stop then
            hidesLess, hidesMore = hides(eye, hero, stop)
            if start > 0 then
                local isLess, isMore = hides(eye, hero, start)
                hidesLess, hidesMore = hidesLess or isLess, hidesMore or isMore
            end
            if isSteep(eye, hero) then hidesLess, hidesMore = true, true end
        end
        local left = math.min(less(not hidesLess, step), more(not hidesMore, step))
        bars = fade(bars, left == 1 and (eye.z - middle) * (middle < 0 and 1 or -1) > 1, step)
        return left, bars, hidesLess or hidesMore
    end
end

-- Who walks there stands in the same shade as the rock beside him. His colours are brighter: so much of the evening is enough.
local EVENING = 0.65

local function shade()
    local rock = find("floor"):GetComponent(Engine.MeshRenderer).SharedMaterial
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

-- Frames in which the hero comes, while the view is closed.
local ARRIVING = 6

-- Gives a function that shows and hides all parts of the rock, and says whether any of it is missing.
local function makeRock()
    local rooms, arch, mouth, told = findWalls(), makeOpening(ARCH), makeOpening(MOUTH), NOWHERE
    return function(eye, hero, step)
        local far, farBars, isFarOpen = arch(eye, hero, step)
        local near, nearBars, isNearOpen = mouth(eye, hero, step)
        if told[1] ~= farBars or told[2] ~= nearBars then
            told = { farBars, nearBars, 0, 0 }
            tell("_Grates", told)
        end
        -- Who is seen from another room past the opening between is seen without that room.
        local isOpen = {
            way = isFarOpen and hero.z > ARCH.to,
            chamber = isFarOpen and hero.z < ARCH.from or isNearOpen and hero.z > MOUTH.to,
            hall = isNearOpen and hero.z < MOUTH.from,
        }
        local least, isHigh = math.min(far, near), isSteep(eye, hero)
        for name, walls in pairs(rooms) do
            for _, wall in ipairs(walls) do least = math.min(least, wall(eye, hero, isOpen[name], isHigh, step)) end
        end
        return least < 1
    end
end

local watching
-- What shows the parts of the rock, and the copies of its stones. Who comes back after a lost connection finds the place as it was.
local show, copies

-- Each frame, until the place has gone with its camera.
local function watch()
    shade()
    local eye, foe, last = Engine.Camera.Main, nil, nil
    if IsNull(copies) then show, copies = makeRock(), copyStones() end
    -- The rock around all rooms, which nobody sees from inside.
    local mountain = find("mountain")
    -- What a part looks like that comes or goes is made ready while nobody sees the place yet, once the hero has brought his light.
    for _ = 1, ARRIVING do routines.wait() end
    show({ x = 0, y = 99, z = 0 }, { x = 0, y = 0, z = 0 }, 0.5)
    curtain.rehearse(eye)
    routines.wait()
    while not IsNull(eye) do
        if foe or cairn.foe() then
            foe = cairn.foe()
            tell("_FoePos", foe and { foe.x, foe.y, foe.z, 1 } or NOWHERE)
        end
        local hero, at, now = beings.hero(), eye.Transform.Position, Engine.Time.RealNow
        if hero then
            look(at, hero)
            at = { x = at.X, y = at.Y, z = at.Z }
            -- A story cuts from one place to another, and looks at anybody.
            local isFilming = camera.isFilming()
            local isCut = show(at, isFilming and at or hero, last and not isFilming and (now - last) / FADING or 1)
            if mountain.ActiveSelf ~= isCut then mountain:SetActive(isCut) end
            if copies.ActiveSelf ~= isMoving then copies:SetActive(isMoving) end
            last = now
        end
        routines.wait()
    end
end

local function leave()
    if watching then routines.stop(watching) end
    watching = nil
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
events.listen(events.SCENE_CHANGE, function()
    leave()
    show, copies = nil, nil
end)
-- Whoever logged out there, or lost his connection, comes back with new scripts: what the old ones told is still in force.
leave()
