-- The scripts' first module. It loads all others, runs what they do in each frame, and opens the first window of each scene.
--
-- Modules receive an event in the order in which they are loaded here, so the order of these lines matters. Those without a
-- name only listen to events.
local monsters = require("offline.monsters")
local camera = require("play.camera")
local controls = require("play.controls")
local prompt = require("play.prompt")
local core = Kestrun.KxLuaCore
local data = require("data")
local design = require("design")
local dives = require("play.dives")
local task = require("play.task")
local events = require("events")
local cutscene = require("hollow.cutscene")
local gates = require("play.gates")
local fading = require("play.fading")
require("hollow.daylight")
require("hollow.fight")
require("hollow.soloNotice")
require("hollow.footsteps")
require("hollow.report")
require("play.sidestep")
require("play.backdrop")
require("play.friendNews")
local targetRing = require("play.targetRing")
local combatText = require("play.combatText")
require("play.kestrels")
require("play.labels")
require("play.expiry")
require("play.nameplates")
require("play.levelUps")
require("play.shade")
local roadblock = require("play.roadblock")
local recovery = require("play.recovery")
require("play.thieves")
require("play.voices")
require("play.wading")
require("play.warnings")
local actions = require("play.actions")
local riding = require("play.riding")
require("play.testCases")
local routines = require("routines")
local session = require("session")
local settings = require("settings")
local performance = require("play.performance")
local sounds = require("sounds")
local target = require("play.target")
local window = require("window")

local Login = require("ui.login")
local Hud = require("ui.hud")
local loadingScreen = require("loadingScreen")
local enterGame = require("ui.enterGame")
local quit = require("ui.quit")
local hint = require("hint")
local connectionLost = require("ui.connectionLost")
local roles = require("ui.roles")
local texts = require("texts")
local waiting = require("ui.waiting")

-- The message that the player reads while the client waits, if the client doesn't provide a text: the connection is being
-- restored.
local RECONNECTING = 18

if not Kestrun.GlobalConstant.IS_NETWORK then require("offline.world").start() end

-- The events that open the first window of a scene.
local OPENS_FIRST_WINDOW = { [events.LOGIN_WINDOW] = true, [events.ROLE_WINDOW] = true, [events.SCENE_OPENED] = true }

-- Called by the client for each event.
function core.onEvent(id, ...)
    local isHandled = events.raise(id, ...)
    if isHandled or not OPENS_FIRST_WINDOW[id] or window.isOpen() then return end
    -- Without a window the player couldn't do anything. The error lets the client show its own question.
    window.closeAll()
    error("the first window can't open", 0)
end

core.onData = data.raise

-- Runs in each frame, in this order.
local steps = {
    routines.step,
    actions.step,
    design.step,
    controls.handleClicks,
    window.step,
    task.step,
    riding.step,
    function() camera.step(task.getFoe() or target.getOpponent()) end,
    -- Tests replace "gates.step", so it must be looked up in each frame.
    function() gates.step() end,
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

-- Called by the client in each frame. If a step fails, the others still run.
function core.onLoop()
    for _, step in ipairs(steps) do events.tryCall(step) end
end

core.onQuit = session.finish

-- Called by the client before the scripts end.
function core.onUninit()
    session.stop()
    -- Otherwise the game would stay in slow motion.
    events.tryCall(cutscene.stop)
    window.clear()
end

-- Returns a listener that closes all windows and opens the first one of a new scene.
local function createSceneListener(openFirstWindow)
    return function()
        window.closeAll()
        settings.applyAll()
        openFirstWindow()
        -- The update before the game only downloads what the start needs.
        Kestrun.KxLuaResource.DownloadMissingFiles()
    end
end

events.listen(events.LOGIN_WINDOW, createSceneListener(function()
    sounds.playMusic("theme")
    Login:open()
end))
events.listen(events.ROLE_WINDOW, createSceneListener(roles.open))
events.listen(events.SCENE_OPENED, createSceneListener(function()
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
    local isHandled = performance.handleCode(code) or enterGame.hears(code)
    if not isHandled then hint.showImportant(texts.message(code)) end
end)
events.listen(events.WAIT_CIRCLE, function(isShown, text)
    if not isShown then
        waiting.hide()
        return
    end
    waiting.show(text ~= "" and text or texts.message(RECONNECTING))
end)

events.listen(events.QUIT_WINDOW, quit.ask)
events.listen(events.NET_ERROR, connectionLost.ask)
