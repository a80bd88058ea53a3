-- Opens the view of a new place softly, when all stands there that the player sees.
local entities = require("entities")
local events = require("events")
local place = require("place")
local routines = require("routines")
local view = require("view")

-- Seconds that it stays closed at least and at most: a missing file holds nobody.
local CLOSED, LONGEST = 0.2, 6
-- In the first frames everything is drawn for the first time, which takes longer, and whoever lives there comes, one in each:
-- nobody needs to see that.
local FIRST = 16
-- Its colours, and the seconds that it takes to open: as a rule, and for whoever comes out of the dark. He sees the light first, which
-- takes the place of the picture within so many seconds.
local USUAL, DAZZLING = { 0.106, 0.125, 0.188, opening = 0.4 }, { 1, 0.96, 0.87, opening = 1.4, dawning = 0.5 }
-- The hollow opens in a circle: seconds that this is closed behind the sheet, and in which it opens.
local BEHIND, ROUND = 0.15, 0.9
-- Below all windows, over the scene's own names.
local ORDER = 4

-- What covers the way to another place, and of that what is as wide as the picture. The last part of the way remains for its bar, of
-- which that goes so much in each frame.
local LOADING, BAR, LAST, STEP = "Canvas/LoadingUICamera/loading", { "bar_bg", "bar_mask", "Slider" }, 0.95, 0.05

local loadingScreen = {}
local look = USUAL
-- The last one's object, and the work that looks for it.
local loading, watcher
-- What lies before the view, and the work that takes it away.
local canvas, work
-- From the moment in which the hero sets out for a place until the player sees it, and the last frame that hears what he has pressed
-- before that.
local isClosed, last = true, 0

-- By the place's row, what is seen of the hero's arrival.
local function arrive()
    events.raise(events.SCENE_SHOWN)
    local effects = Kestrun.ConfigHelper.GetMap(place.id).intoEffert
    for at = 0, (effects and #effects or 0) - 1 do Kestrun.KxLuaWrapper.AddEffectToEntity(entities.heroId, effects[at], 0) end
end

-- The next view comes out of bright light.
function loadingScreen.useBrightFade() look = DAZZLING end

local function finish()
    if watcher then routines.stop(watcher) end
    if work then routines.stop(work) end
    if canvas and not IsNull(canvas) then Engine.EngineObject.Destroy(canvas) end
    canvas, work, watcher = nil, nil, nil
end

-- The hero goes elsewhere. From now on it watches what covers the way, to go on showing that until the view opens.
function loadingScreen.prepare()
    finish()
    isClosed = true
    watcher = routines.start(function()
        while true do
            local found = Engine.SceneObject.Find(LOADING)
            if found and found.ActiveInHierarchy then loading = found end
            routines.wait()
        end
    end)
end

-- Whether the place isn't seen yet, or wasn't when the player pressed what counts now.
function loadingScreen.coversScene() return isClosed or Engine.Time.Frame <= last end

-- Whether the world is seen, and nothing of the way to another place lies before any of it: neither what is drawn here nor the circle in
-- which the picture closes and opens. Whatever points at somebody there has its place only then.
function loadingScreen.isFinished() return not isClosed and not canvas and not Kestrun.Game.EffectMgr.Current.sceneMaskEffect.IsPlaying end

-- Within a routine: goes on when the player can see the place.
function loadingScreen.waitForScene()
    while isClosed do routines.wait() end
end

-- Shows it as it was: picture, words and bar.
local function showLoading(sheet)
    local copy = Engine.SceneObject.Copy(loading, sheet.Transform)
    copy:GetOrAdd(Engine.CanvasGroup)
    return view.at(copy.Transform)
end

-- As large as the player makes the window.
local function fit(shown)
    local image = shown:part("bg", Engine.Image).Sprite.Texture
    shown:cover("bg", image.Width, image.Height)
    for _, part in ipairs(BAR) do shown:part(part).SizeDelta = Engine.Vector2(shown.root.Rect.Width, shown:part(part).SizeDelta.Y) end
end

-- Each frame: the rest of the way.
local function goOn(shown)
    local bar = shown:part("Slider", Engine.Slider)
    bar.Value = math.max(LAST, bar.Value + (1 - bar.Value) * STEP)
    shown:write("txt_progress", ("%d%%"):format(math.floor(bar.Value * 100)))
end

-- Within a routine: takes away what lies before something else.
local function fade(group, seconds)
    while not IsNull(group) and group.Alpha > 0 do
        group.Alpha = math.max(0, group.Alpha - Engine.Time.RealDelta / seconds)
        routines.wait()
    end
end

local function makeSheet(parent, color)
    local sheet = Engine.SceneObject("sheet", Engine.RectTransform, Engine.Image, Engine.CanvasGroup)
    local rect, image = sheet.Transform, sheet:GetComponent(Engine.Image)
    rect:SetParent(parent.Transform, false)
    rect.AnchorMin, rect.AnchorMax, rect.SizeDelta = Engine.Vector2(0, 0), Engine.Vector2(1, 1), Engine.Vector2(0, 0)
    image.RaycastTarget, image.Color = false, color
    return sheet
end

-- Makes ready what a camera sees. Who loses his connection as he comes is gone with his light: nobody will see the place without
-- it, and it would take as long again and stay in memory.
local function rehearse(eye)
    if not IsNull(eye) and Engine.Graphics.HasGlobalKeyword("HERO_POINT_LIGHT") then eye:Rehearse() end
end

function loadingScreen.fadeOut()
    finish()
    canvas = Engine.SceneObject("Curtain", Engine.Canvas, Engine.CanvasScaler)
    canvas:GetComponent(Engine.Canvas).Order = ORDER
    local sheet, opening, dawning = makeSheet(canvas, Engine.Color(look[1], look[2], look[3], 1)), look.opening, look.dawning
    local group, shown = sheet:GetComponent(Engine.CanvasGroup), not IsNull(loading) and showLoading(sheet) or nil
    look, loading, isClosed = USUAL, nil, true
    -- What scripts still hold of the last place would stay in memory. Here nobody sees how long it takes.
    collectgarbage()
    Engine.Canvas.UpdateAll()
    if shown then
        fit(shown)
        goOn(shown)
    end
    work = routines.start(function()
        local start, frames = Engine.Time.RealNow, 0
        local passed = 0
        while frames < FIRST or passed < CLOSED or passed < LONGEST and not Kestrun.SceneHelper.IsComplete() do
            routines.wait()
            if shown and not IsNull(shown.root) then
                fit(shown)
                goOn(shown)
            end
            passed, frames = Engine.Time.RealNow - start, frames + 1
        end
        rehearse(Engine.Camera.Main)
        -- It takes a while. What the player presses meanwhile comes now.
        routines.wait()
        if dawning and shown then fade(shown:part("", Engine.CanvasGroup), dawning) end
        if entities.getHero() then arrive() end
        isClosed, last = false, Engine.Time.Frame
        if place.id == place.HOLLOW then
            Kestrun.KxLuaWrapper.PlaySceneMaskEffect(0, BEHIND, ROUND)
            routines.wait()
            if not IsNull(group) then group.Alpha = 0 end
        end
        fade(group, opening)
        finish()
    end)
end

return loadingScreen
