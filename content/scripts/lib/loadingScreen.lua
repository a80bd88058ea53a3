-- Shows the new scene when it is complete. The client covers the way to another scene with a loading screen, but removes that too early. So
-- this module shows a copy of it until everything is ready, and then fades it out.
local effects = require("effects")
local entities = require("entities")
local events = require("events")
local place = require("place")
local routines = require("routines")
local view = require("view")

-- The scene stays covered for at least and at most this many seconds. If a file is missing, the scene is never complete.
local MIN_TIME, MAX_TIME = 0.2, 6
-- It also stays covered for this many frames. The first frames take longer, because everything is drawn for the first time, and the
-- entities are added.
local MIN_FRAMES = 16
-- The colours behind the loading screen (red, green and blue), and how many seconds they take to fade out.
local DARK_FADE = { 0.106, 0.125, 0.188, fadeTime = 0.4 }
-- The same for a hero that comes out of the dark: first the loading screen becomes white within "whiteTime" seconds.
local BRIGHT_FADE = { 1, 0.96, 0.87, fadeTime = 1.4, whiteTime = 0.5 }
-- The hollow appears in a growing circle. The seconds for which it stays closed, and in which it grows.
local CIRCLE_DELAY, CIRCLE_TIME = 0.15, 0.9
-- Below all windows, and above the names in the scene.
local CANVAS_ORDER = 4

-- The client's loading screen, and those parts of it that are as wide as the screen.
local CLIENT_SCREEN, WIDE_PARTS = "Canvas/LoadingUICamera/loading", { "bar_bg", "bar_mask", "Slider" }
-- The copy begins with this progress, and in each frame it covers a part of the remaining distance.
local START_PROGRESS, PROGRESS_PER_FRAME = 0.95, 0.05

local loadingScreen = {}
local nextFade = DARK_FADE
-- The client's loading screen as it was last seen, and the routine that looks for it.
local clientScreen, searchRoutine
-- What covers the scene, and the routine that removes it.
local canvas, fadeRoutine
-- True from the start of the way to another scene until the player sees that scene.
local isCovered = true
-- The frame in which the scene became visible. Keys of this frame were pressed before that.
local lastCoveredFrame = 0

-- Raises the event for the new scene, and plays the effects that the place has for newcomers.
local function showArrival()
    events.raise(events.SCENE_SHOWN)
    local rows = Kestrun.ConfigHelper.GetMap(place.id).intoEffert
    for index = 0, (rows and #rows or 0) - 1 do
        effects.playOn(entities.heroId, rows[index])
    end
end

-- Lets the next scene fade in from white.
function loadingScreen.useBrightFade() nextFade = BRIGHT_FADE end

local function removeAll()
    if searchRoutine then routines.stop(searchRoutine) end
    if fadeRoutine then routines.stop(fadeRoutine) end
    if canvas and not IsNull(canvas) then Engine.EngineObject.Destroy(canvas) end
    canvas, fadeRoutine, searchRoutine = nil, nil, nil
end

-- Called when the hero leaves a scene. From now on the client's loading screen is watched, so that it can be copied.
function loadingScreen.prepare()
    removeAll()
    isCovered = true
    searchRoutine = routines.start(function()
        while true do
            local found = Engine.SceneObject.Find(CLIENT_SCREEN)
            if found and found.ActiveInHierarchy then clientScreen = found end
            routines.wait()
        end
    end)
end

-- Returns whether the player can't see the scene yet, or couldn't when they pressed the keys of this frame.
function loadingScreen.coversScene() return isCovered or Engine.Time.Frame <= lastCoveredFrame end

-- Returns whether the whole scene is visible, without anything of this module or a circle of the client before it.
function loadingScreen.isFinished()
    return not isCovered and not canvas and not Kestrun.Game.EffectMgr.Current.sceneMaskEffect.IsPlaying
end

-- Waits until the player can see the scene. Only for routines.
function loadingScreen.waitForScene()
    while isCovered do routines.wait() end
end

-- Copies the client's loading screen with its image, text and bar.
local function copyClientScreen(background)
    local copy = Engine.SceneObject.Copy(clientScreen, background.Transform)
    copy:GetOrAdd(Engine.CanvasGroup)
    return view.new(copy.Transform)
end

-- Makes the copy as large as the game's window, which the player can resize.
local function updateSize(copy)
    local image = copy:getPart("bg", Engine.Image).Sprite.Texture
    copy:coverArea("bg", image.Width, image.Height)
    for _, path in ipairs(WIDE_PARTS) do
        local part = copy:getPart(path)
        part.SizeDelta = Engine.Vector2(copy.root.Rect.Width, part.SizeDelta.Y)
    end
end

local function increaseProgress(copy)
    local bar = copy:getPart("Slider", Engine.Slider)
    bar.Value = math.max(START_PROGRESS, bar.Value + (1 - bar.Value) * PROGRESS_PER_FRAME)
    copy:setText("txt_progress", ("%d%%"):format(math.floor(bar.Value * 100)))
end

-- Fades something out. Only for routines.
local function fadeOutGroup(group, seconds)
    while not IsNull(group) and group.Alpha > 0 do
        group.Alpha = math.max(0, group.Alpha - Engine.Time.RealDelta / seconds)
        routines.wait()
    end
end

local function createBackground(parent, color)
    local background = Engine.SceneObject("sheet", Engine.RectTransform, Engine.Image, Engine.CanvasGroup)
    local rect, image = background.Transform, background:GetComponent(Engine.Image)
    rect:SetParent(parent.Transform, false)
    rect.AnchorMin, rect.AnchorMax, rect.SizeDelta = Engine.Vector2(0, 0), Engine.Vector2(1, 1), Engine.Vector2(0, 0)
    image.RaycastTarget, image.Color = false, color
    return background
end

-- Lets the graphics driver prepare what it needs to draw the scene. Scenes are drawn differently with the light around the hero and without
-- it. If the connection was lost meanwhile, the hero and its light are gone. Then this is skipped, because it would prepare the wrong
-- things, and the player leaves the scene anyway.
local function prepareGraphics(camera)
    local hasHeroLight = Engine.Graphics.HasGlobalKeyword("HERO_POINT_LIGHT")
    if not IsNull(camera) and hasHeroLight then camera:Rehearse() end
end

-- Called when the scene opens: covers it with a copy of the client's loading screen, waits until it is complete, and fades the copy out.
function loadingScreen.fadeOut()
    removeAll()
    canvas = Engine.SceneObject("Curtain", Engine.Canvas, Engine.CanvasScaler)
    canvas:GetComponent(Engine.Canvas).Order = CANVAS_ORDER
    local fade = nextFade
    local background = createBackground(canvas, Engine.Color(fade[1], fade[2], fade[3], 1))
    local group = background:GetComponent(Engine.CanvasGroup)
    local copy = not IsNull(clientScreen) and copyClientScreen(background) or nil
    nextFade, clientScreen, isCovered = DARK_FADE, nil, true
    -- This releases the objects of the last scene that scripts still hold. It takes a while, but nobody sees that now.
    collectgarbage()
    Engine.Canvas.UpdateAll()
    if copy then
        updateSize(copy)
        increaseProgress(copy)
    end

    fadeRoutine = routines.start(function()
        local startTime, frames, seconds = Engine.Time.RealNow, 0, 0
        local function isReady()
            if frames < MIN_FRAMES or seconds < MIN_TIME then return false end
            return seconds >= MAX_TIME or Kestrun.SceneHelper.IsComplete()
        end
        while not isReady() do
            routines.wait()
            if copy and not IsNull(copy.root) then
                updateSize(copy)
                increaseProgress(copy)
            end
            seconds, frames = Engine.Time.RealNow - startTime, frames + 1
        end
        prepareGraphics(Engine.Camera.Main)
        -- That takes a while. Keys that the player has pressed meanwhile arrive in the next frame, and must still be ignored.
        routines.wait()
        if fade.whiteTime and copy then fadeOutGroup(copy:getPart("", Engine.CanvasGroup), fade.whiteTime) end

        if entities.getHero() then showArrival() end
        isCovered, lastCoveredFrame = false, Engine.Time.Frame
        if place.id == place.HOLLOW then
            -- The client's circle covers the scene from the next frame on, so the copy can disappear then.
            local closingTime = 0
            Kestrun.KxLuaWrapper.PlaySceneMaskEffect(closingTime, CIRCLE_DELAY, CIRCLE_TIME)
            routines.wait()
            if not IsNull(group) then group.Alpha = 0 end
        end
        fadeOutGroup(group, fade.fadeTime)
        removeAll()
    end)
end

return loadingScreen
