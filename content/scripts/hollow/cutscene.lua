-- How the Old Cairn falls apart: a short story in slow motion, played by copies of it and the hero while all others are hidden.
local Story = require("ui.story")
local entities = require("entities")
local camera = require("play.camera")
local events = require("events")
local gear = require("gear")
local outfits = require("outfits")
local nameplates = require("play.nameplates")
local routines = require("routines")
local squire = require("hollow.squire")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
-- The place's story says whose it is, and from where one looks on: at the hero's blow, while time stands still as it lands, at the
-- fall, and at the open ring.
local STORY = "story/1"
local BLOW, PAUSE, FALL, WAY_OUT = 0, 1, 2, 3
-- Where the hero stands, and how the two are turned.
local HERO = { x = 0.4, y = 0, z = -4.9 }
-- From the fall on, out of reach of the stones: he has leapt back while the view changed.
local ASIDE = { x = 0.8, y = 0, z = -2.4 }
-- Where he stands afterwards, wherever he fought: what it has left behind lies before him, with his lantern between,
-- which doesn't hide it.
local AFTER = { x = -4.6, y = 0, z = 0.6 }
-- Where its stones lie in the end, they are in the way.
local FALLEN = "map/fallen"
local TO_HERO, TO_CAIRN = 0, 180
-- His light, from there.
local LIGHT = { x = -0.5, y = 1.5, z = -0.9 }
local BLOW_PACE, PAUSE_PACE, FALL_PACE = 0.5, 0.03, 0.42
-- The evening's light before and after; its rows of the table "effect" for the blow and the stones.
local DUSK, GLORY = { 0.922, 0.561, 0.22 }, { 1.2, 0.82, 0.42 }
local FLASH, ROCKS, SHAKE = 1, 24, 3
local AT_FEET, AT_BLOWS = 0, 1
local BLUR, NOBODYS = 2, 0

local cutscene = {}
-- Gives the player his own view back; nil while no story is told.
local ending

local function between(a, b, part) return a + (b - a) * part end

local function shine(part)
    local sun = Engine.SceneObject.Find("sun"):GetComponent(Engine.Light)
    sun.Color = Engine.Color(between(DUSK[1], GLORY[1], part), between(DUSK[2], GLORY[2], part), between(DUSK[3], GLORY[3], part), 1)
end

-- Also where the scene has gone already.
local function pace(speed) Engine.Time.Scale = speed end

-- Whoever plays somebody stands there, turned by so many degrees, and is hidden until the story begins. Within a routine.
local function enter(id, turn)
    wrapper.RoleHideState(id, true)
    wrapper.RoleMotion(id, entities.APPEARING, "stand", "")
    while not entities.all[id] do routines.wait() end
    nameplates.remove(entities.all[id])
    wrapper.RoleRotation(id, 0, turn, 0, false, 1)
    -- It does only what the story says, and has stood there for long.
    wrapper.PauseSM(id, true)
    wrapper.PlayMotion(id, "stand", "")
end

-- A copy of the hero has only his clothes and weapon. He keeps what he bears on his back.
local function dress(id)
    local copy = Kestrun.SceneHelper.GetEntityData(id)
    local worn = outfits.toList(copy.coreData.magicalList)
    worn[#worn + 1] = gear.findItem(gear.BACK)
    copy.magicalList = worn
end

local function story() return tables.row(STORY, "1") end

-- Within the story: shows a part of it. Step hears how much of it has passed.
local function show(number, step)
    local start, shot = Engine.Time.RealNow, story().typeBlocks[number]
    local from, to, aim = shot.pos[0], shot.pos[1], shot.targetPos
    local part = 0
    while part < 1 do
        part = math.min(1, (Engine.Time.RealNow - start) / shot.duration)
        camera.showStoryFrame(between(from[0], to[0], part), between(from[1], to[1], part), between(from[2], to[2], part),
            { x = aim[0], y = aim[1], z = aim[2] })
        if step then step(part) end
        routines.wait()
    end
end

local function putLight(place)
    local light = Engine.SceneObject.Find("hero_point_light").Transform
    light.Position = Engine.Vector3(place.x + LIGHT.x, place.y + LIGHT.y, place.z + LIGHT.z)
end

-- Moves the hero's light to whoever plays him, and gives a function that brings it back.
local function borrowLight()
    local light = Engine.SceneObject.Find("hero_point_light").Transform
    local place = light.LocalPosition
    putLight(HERO)
    return function()
        if not IsNull(light) then light.LocalPosition = place end
    end
end

local function tell(stones, hero, open)
    pace(BLOW_PACE)
    wrapper.PlayMotion(hero, "attack", "")
    show(BLOW)
    pace(PAUSE_PACE)
    wrapper.AddEffectToEntity(stones, FLASH, AT_BLOWS)
    wrapper.SetScreenEffect(BLUR, story().typeBlocks[PAUSE].duration, 0.4, 1.8)
    show(PAUSE)
    wrapper.RolePosition(hero, ASIDE.x, ASIDE.y, ASIDE.z)
    putLight(ASIDE)
    pace(FALL_PACE)
    wrapper.PlayMotion(stones, "die", "")
    wrapper.AddEffectToEntity(stones, ROCKS, AT_FEET)
    events.raise(events.SHAKE, SHAKE)
    show(FALL, shine)
    pace(1)
    open()
    show(WAY_OUT)
end

local function hideAll(isHidden)
    wrapper.SetStoryMode(isHidden, true)
    -- Where the place changes he has gone already.
    if entities.getHero() then wrapper.RoleHideState(entities.heroId, isHidden) end
    squire.setHidden(isHidden)
    -- The server may send what the Cairn leaves behind before its story is over.
    nameplates.setCovered(isHidden)
end

-- The server knows that he goes there.
local function stepBack()
    local own = entities.getHero()
    if own and not entities.isDefeated(own) then wrapper.RolePosition(own.id, AFTER.x, AFTER.y, AFTER.z) end
end

-- He sees what is left of it, and the way out behind. Within a routine.
local function lookBack()
    local own = entities.getHero()
    if not own or entities.isDefeated(own) then return end
    -- A blow may have thrown him meanwhile.
    stepBack()
    camera.lookAhead()
    -- From where he goes he is turned once more.
    routines.wait()
    if entities.getHero() == own then camera.lookAhead() end
end

local function setSolid(isSolid) Engine.SceneObject.Find(FALLEN):SetActive(isSolid) end

-- Its stones stay as they lie, and are nobody's foe any more. Whoever stands there is pushed aside.
local function rest(stones)
    setSolid(true)
    wrapper.PlayMotion(stones, "lie", "")
    wrapper.OnSetEntityCampId(stones, NOBODYS)
    if entities.all[stones] then entities.all[stones].isDead = true end
end

-- Within a routine, which goes on when the world does. What it opens is the way out, at the story's end. Gives the stones that
-- are left.
function cutscene.play(fallen, open)
    local telling, window, giveBack
    ending = function()
        ending = nil
        pace(1)
        if telling then
            routines.stop(telling)
            window:close()
            giveBack()
        end
        hideAll(false)
        camera.followHero()
    end
    -- From the last blow on nobody moves, until those stand there who play it: then view and people change at once.
    pace(PAUSE_PACE)
    wrapper.SetStoryMode(true, false)
    local place = story().typeTarget.initPos
    local stones = wrapper.CopyTargetEntity(fallen, place[0], place[1], place[2])
    local hero = wrapper.CreatePlayerEntityByHero(HERO.x, HERO.y, HERO.z)
    dress(hero)
    enter(stones, TO_HERO)
    enter(hero, TO_CAIRN)
    hideAll(true)
    wrapper.RemoveEntity(fallen)
    for _, id in ipairs({ stones, hero }) do wrapper.RoleHideState(id, false) end

    giveBack = borrowLight()
    local isOver, isOpen = false, false
    local function openOnce()
        if not isOpen then open() end
        isOpen = true
    end
    window = Story:open(function() isOver = true end)
    telling = routines.start(function()
        tell(stones, hero, openOnce)
        isOver = true
    end)
    stepBack()
    while not isOver do routines.wait() end
    openOnce()
    shine(1)
    rest(stones)
    wrapper.RemoveEntity(hero)
    cutscene.stop()
    lookBack()
    return entities.all[stones]
end

-- Before it has fallen.
function cutscene.clearStones() setSolid(false) end

-- At once, also where its players have gone.
function cutscene.stop()
    if ending then ending() end
end

return cutscene
