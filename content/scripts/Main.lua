-- The client runs this module first. It passes the client's calls and events on to the modules that handle them. Listeners are called in
-- the order in which their modules are loaded, so changes to the order below can have an effect.
local monsters = require("offline.monsters")
local camera = require("play.camera")
local controls = require("play.controls")
local core = Kestrun.KxLuaCore
local prompt = require("play.prompt")
local data = require("data")
local design = require("design")
local dives = require("play.dives")
local task = require("play.task")
local events = require("events")
local cutscene = require("hollow.cutscene")
local gates = require("play.gates")
local fading = require("play.fading")
local targetRing = require("play.targetRing")
local combatText = require("play.combatText")
local actions = require("play.actions")
local recovery = require("play.recovery")
local riding = require("play.riding")
local roadblock = require("play.roadblock")
local routines = require("routines")
local session = require("session")
local settings = require("settings")
local sounds = require("sounds")
local target = require("play.target")
local window = require("window")

-- These modules only listen to events.
require("hollow.daylight")
require("hollow.fight")
require("hollow.soloNotice")
require("hollow.footsteps")
require("hollow.report")
require("play.sidestep")
require("play.backdrop")
require("play.friendNews")
require("play.kestrels")
require("play.labels")
require("play.expiry")
require("play.nameplates")
require("play.levelUps")
require("play.shade")
require("play.thieves")
require("play.voices")
require("play.wading")
require("play.warnings")
require("play.testCases")

local performance = require("play.performance")
local Hud = require("ui.hud")
local Login = require("ui.login")
local connectionLost = require("ui.connectionLost")
local enterGame = require("ui.enterGame")
local hint = require("hint")
local loadingScreen = require("loadingScreen")
local quit = require("ui.quit")
local roles = require("ui.roles")
local texts = require("texts")
local waiting = require("ui.waiting")

-- The message for a wait that the client doesn't explain.
local RECONNECTING = 18

if not Kestrun.GlobalConstant.IS_NETWORK then require("offline.world").start() end

-- The events that open the first window of a scene.
local FIRST_WINDOW_EVENTS = { [events.LOGIN_WINDOW] = true, [events.ROLE_WINDOW] = true, [events.SCENE_OPENED] = true }

-- Called by the client for each event. If the first window of a scene can't open, this fails, so that the client itself asks the player
-- what to do.
function core.onEvent(id, ...)
    local hasSucceeded = events.raise(id, ...)
    if hasSucceeded or not FIRST_WINDOW_EVENTS[id] or window.isOpen() then return end
    window.closeAll()
    error("the first window can't open", 0)
end

core.onData = data.raise

local function updateCamera() camera.step(task.getFoe() or target.getOpponent()) end

-- Tests replace "gates.step", so this function must be looked up in each frame.
local function updateGates() gates.step() end

-- The functions that are called in each frame, in this order.
local steps = {
    routines.step,
    actions.step,
    design.step,
    controls.handleClicks,
    window.step,
    task.step,
    riding.step,
    updateCamera,
    updateGates,
    monsters.step,
    recovery.step,
    performance.step,
    roadblock.step,
    dives.step,
    combatText.step,
    targetRing.step,
    fading.step,
    prompt.step,
}

-- Called by the client in each frame. If one of the functions fails, the others are still called.
function core.onLoop()
    for _, step in ipairs(steps) do events.tryCall(step) end
end

core.onQuit = session.finish

-- Called by the client when the scripts end.
function core.onUninit()
    session.stop()
    -- Otherwise the game would stay in slow motion.
    events.tryCall(cutscene.stop)
    window.clear()
end

-- Returns a listener that opens the first window of a scene.
local function sceneOpener(openWindow)
    return function()
        window.closeAll()
        settings.applyAll()
        openWindow()
        -- Downloads the files that the last update has left for later.
        Kestrun.KxLuaResource.DownloadMissingFiles()
    end
end

events.listen(events.LOGIN_WINDOW, sceneOpener(function()
    sounds.playMusic("theme")
    Login:open()
end))
events.listen(events.ROLE_WINDOW, sceneOpener(roles.open))
events.listen(events.SCENE_OPENED, sceneOpener(function()
    Hud:open()
    connectionLost.askAgain()
end))
events.listen(events.SCENE_CHANGE, function()
    window.closeAll()
    Hud:prepare()
    loadingScreen.prepare()
end)

events.listen(events.SHOW_MESSAGE, hint.showImportant)
events.listen(events.ERROR_CODE, function(code)
    local isHandled = performance.handleCode(code) or enterGame.tryShowError(code)
    if not isHandled then hint.showImportant(texts.message(code)) end
end)
events.listen(events.WAIT_CIRCLE, function(isShown, text)
    if not isShown then
        waiting.hide()
    else
        waiting.show(text ~= "" and text or texts.message(RECONNECTING))
    end
end)

events.listen(events.QUIT_WINDOW, quit.ask)
events.listen(events.NET_ERROR, connectionLost.ask)
