-- The cutscene after the victory: the Old Cairn falls apart in slow motion. Copies of the Cairn and of the hero play
-- it, and all other entities are hidden meanwhile. The player can skip it.
local Story = require("ui.story")
local entities = require("entities")
local camera = require("play.camera")
local effects = require("effects")
local events = require("events")
local gear = require("gear")
local outfits = require("outfits")
local nameplates = require("play.nameplates")
local routines = require("routines")
local squire = require("hollow.squire")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
-- The table with the camera positions and the duration of each shot, and the indices of the shots: the hero hits the
-- Cairn, the time almost stops, the Cairn falls apart, and the gate opens.
local STORY = "story/1"
local HIT_SHOT, PAUSE_SHOT, FALL_SHOT, EXIT_SHOT = 0, 1, 2, 3
-- How fast the time passes in the first three shots.
local HIT_SPEED, PAUSE_SPEED, FALL_SPEED = 0.5, 0.03, 0.42

-- Where the hero's copy stands at first, and from the fall on, when the stones would hit it otherwise.
local HERO_POSITION, SAFE_POSITION = { x = 0.4, y = 0, z = -4.9 }, { x = 0.8, y = 0, z = -2.4 }
-- Where the hero stands after the cutscene: behind the loot, so that the lantern doesn't hide it.
local END_POSITION = { x = -4.6, y = 0, z = 0.6 }
-- The directions of the copies in degrees.
local CAIRN_YAW, HERO_YAW = 0, 180
-- The scene object that blocks the way where the fallen stones lie.
local STONES_OBSTACLE = "map/fallen"

-- The hero's light, and its position relative to the copy.
local HERO_LIGHT, LIGHT_OFFSET = "hero_point_light", { x = -0.5, y = 1.5, z = -0.9 }
-- The colours of the sunlight before and after the fall.
local SUNSET_COLOR, BRIGHT_COLOR = { 0.922, 0.561, 0.22 }, { 1.2, 0.82, 0.42 }

-- Rows of the table "effect", and the client's number for effects that play where hits appear.
local FLASH_EFFECT, STONES_EFFECT, AT_HIT = 1, 24, 1
-- The kind of camera shake, the number of the blur effect, and the camp of entities that nobody can fight.
local SHAKE, BLUR, NEUTRAL_CAMP = 3, 2, 0

local cutscene = {}
-- The function that restores the normal view at the end of the running cutscene. Nil if no cutscene is running.
local restoreView

local function interpolate(a, b, part) return a + (b - a) * part end

-- Changes the sunlight: 0 is the colour of the sunset, and 1 the bright one.
local function setSunlight(part)
    local sun = Engine.SceneObject.Find("sun"):GetComponent(Engine.Light)
    sun.Color = Engine.Color(
        interpolate(SUNSET_COLOR[1], BRIGHT_COLOR[1], part),
        interpolate(SUNSET_COLOR[2], BRIGHT_COLOR[2], part),
        interpolate(SUNSET_COLOR[3], BRIGHT_COLOR[3], part),
        1)
end

local function setTimeSpeed(speed) Engine.Time.Scale = speed end

-- Prepares a copy: waits until it exists, turns it, and hides it until the cutscene begins.
local function prepareCopy(id, yaw)
    wrapper.RoleHideState(id, true)
    wrapper.RoleMotion(id, entities.APPEARING, "stand", "")
    while not entities.all[id] do routines.wait() end
    nameplates.remove(entities.all[id])
    local isGradual, speed = false, 1
    wrapper.RoleRotation(id, 0, yaw, 0, isGradual, speed)
    -- Pause its state machine. From now on, it only moves when the cutscene says so.
    wrapper.PauseSM(id, true)
    wrapper.PlayMotion(id, "stand", "")
end

-- The client's copy of the hero has only clothes and weapons. This adds what the hero wears on its back.
local function dressCopy(id)
    local copy = Kestrun.SceneHelper.GetEntityData(id)
    local items = outfits.toList(copy.coreData.magicalList)
    items[#items + 1] = gear.findItem(gear.BACK)
    copy.magicalList = items
end

local function getStory() return tables.row(STORY, "1") end

-- Shows a shot until its end. "onFrame" is called in each frame with the part of the shot that has passed.
local function showShot(number, onFrame)
    local start, shot = Engine.Time.RealNow, getStory().typeBlocks[number]
    local from, to = shot.pos[0], shot.pos[1]
    local aim = { x = shot.targetPos[0], y = shot.targetPos[1], z = shot.targetPos[2] }
    local part = 0
    while part < 1 do
        part = math.min(1, (Engine.Time.RealNow - start) / shot.duration)
        local x, y, z = interpolate(from[0], to[0], part), interpolate(from[1], to[1], part), interpolate(from[2], to[2], part)
        camera.showStoryFrame(x, y, z, aim)
        if onFrame then onFrame(part) end
        routines.wait()
    end
end

local function placeLight(position)
    local light = Engine.SceneObject.Find(HERO_LIGHT).Transform
    light.Position = Engine.Vector3(position.x + LIGHT_OFFSET.x, position.y + LIGHT_OFFSET.y, position.z + LIGHT_OFFSET.z)
end

-- Moves the hero's light to the copy. Returns a function that moves it back.
local function moveLightToCopy()
    local light = Engine.SceneObject.Find(HERO_LIGHT).Transform
    local oldPosition = light.LocalPosition
    placeLight(HERO_POSITION)
    return function()
        if not IsNull(light) then light.LocalPosition = oldPosition end
    end
end

-- Plays the shots with the copies of the Cairn and of the hero. "openExit" is called before the last one.
local function playShots(cairnId, heroId, openExit)
    setTimeSpeed(HIT_SPEED)
    wrapper.PlayMotion(heroId, "attack", "")
    showShot(HIT_SHOT)

    setTimeSpeed(PAUSE_SPEED)
    wrapper.AddEffectToEntity(cairnId, FLASH_EFFECT, AT_HIT)
    local blurDistance, blurStrength = 0.4, 1.8
    wrapper.SetScreenEffect(BLUR, getStory().typeBlocks[PAUSE_SHOT].duration, blurDistance, blurStrength)
    showShot(PAUSE_SHOT)

    wrapper.RolePosition(heroId, SAFE_POSITION.x, SAFE_POSITION.y, SAFE_POSITION.z)
    placeLight(SAFE_POSITION)
    setTimeSpeed(FALL_SPEED)
    wrapper.PlayMotion(cairnId, "die", "")
    effects.playOn(cairnId, STONES_EFFECT)
    events.raise(events.SHAKE, SHAKE)
    showShot(FALL_SHOT, setSunlight)

    setTimeSpeed(1)
    openExit()
    showShot(EXIT_SHOT)
end

-- Hides all entities that were there before the cutscene, or shows them again.
local function setOthersHidden(isHidden)
    local appliesToExisting = true
    wrapper.SetStoryMode(isHidden, appliesToExisting)
    -- If the scene is changing, there is no hero any more.
    if entities.getHero() then wrapper.RoleHideState(entities.heroId, isHidden) end
    squire.setHidden(isHidden)
    -- The server may already send the loot, whose names must be hidden, too.
    nameplates.setCovered(isHidden)
end

local function moveHeroToEnd()
    local hero = entities.getHero()
    if not hero or entities.isDefeated(hero) then return end
    wrapper.RolePosition(hero.id, END_POSITION.x, END_POSITION.y, END_POSITION.z)
end

-- Turns the hero and the camera to the loot and the exit.
local function showLoot()
    local hero = entities.getHero()
    if not hero or entities.isDefeated(hero) then return end
    -- A hit from before the cutscene may have moved the hero.
    moveHeroToEnd()
    camera.lookAhead()
    -- The client turns a moved hero once more in this frame.
    routines.wait()
    if entities.getHero() == hero then camera.lookAhead() end
end

-- Sets whether the fallen stones block the way.
local function setStonesSolid(isSolid) Engine.SceneObject.Find(STONES_OBSTACLE):SetActive(isSolid) end

-- Leaves the copy of the Cairn on the ground as a heap of stones that nobody can fight.
local function leaveStones(cairnId)
    setStonesSolid(true)
    wrapper.PlayMotion(cairnId, "lie", "")
    wrapper.OnSetEntityCampId(cairnId, NEUTRAL_CAMP)
    if entities.all[cairnId] then entities.all[cairnId].isDead = true end
end

-- Plays the cutscene, and waits for its end. Must be called in a routine. "guardianId" is the ID of the defeated Cairn,
-- which is removed. "openExit" is called once, also if the player skips the cutscene. Returns the entity of the stones
-- that are left.
function cutscene.play(guardianId, openExit)
    -- These are nil until the shots begin. The scene can change before that.
    local shotsRoutine, window, moveLightBack
    restoreView = function()
        setTimeSpeed(1)
        if shotsRoutine then
            routines.stop(shotsRoutine)
            window:close()
            moveLightBack()
        end
        setOthersHidden(false)
        camera.followHero()
    end

    -- Nothing moves until the copies are ready. Then the view and the entities change in the same frame. Until then, the
    -- entities that already exist must stay visible.
    setTimeSpeed(PAUSE_SPEED)
    local isStory, appliesToExisting = true, false
    wrapper.SetStoryMode(isStory, appliesToExisting)
    local cairnPosition = getStory().typeTarget.initPos
    local cairnId = wrapper.CopyTargetEntity(guardianId, cairnPosition[0], cairnPosition[1], cairnPosition[2])
    local heroId = wrapper.CreatePlayerEntityByHero(HERO_POSITION.x, HERO_POSITION.y, HERO_POSITION.z)
    dressCopy(heroId)
    prepareCopy(cairnId, CAIRN_YAW)
    prepareCopy(heroId, HERO_YAW)
    setOthersHidden(true)
    wrapper.RemoveEntity(guardianId)
    wrapper.RoleHideState(cairnId, false)
    wrapper.RoleHideState(heroId, false)

    moveLightBack = moveLightToCopy()
    local isOver, isExitOpen = false, false
    local function openExitOnce()
        if not isExitOpen then openExit() end
        isExitOpen = true
    end
    -- The window calls this function if the player skips the cutscene.
    window = Story:open(function() isOver = true end)
    shotsRoutine = routines.start(function()
        playShots(cairnId, heroId, openExitOnce)
        isOver = true
    end)
    moveHeroToEnd()
    while not isOver do routines.wait() end

    openExitOnce()
    setSunlight(1)
    leaveStones(cairnId)
    wrapper.RemoveEntity(heroId)
    cutscene.stop()
    showLoot()
    return entities.all[cairnId]
end

-- Unblocks the way where the stones of an earlier victory lay.
function cutscene.clearStones() setStonesSolid(false) end

-- Ends the cutscene immediately, if one is running.
function cutscene.stop()
    local restore = restoreView
    restoreView = nil
    if restore then restore() end
end

return cutscene
