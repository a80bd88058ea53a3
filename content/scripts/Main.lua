-- The client runs this module first. What it tells the scripts goes on to the modules that asked for it.
local beasts = require("offline.monsters")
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
local Valley = require("ui.hud")
local loadingScreen = require("loadingScreen")
local entering = require("ui.enterGame")
local farewell = require("ui.quit")
local hint = require("hint")
local lost = require("ui.connectionLost")
local roles = require("ui.roles")
local texts = require("texts")
local waiting = require("ui.waiting")

-- The code of what the player waits for when the client doesn't say it.
local RECONNECTING = 18

if not Kestrun.GlobalConstant.IS_NETWORK then require("offline.world").start() end

-- Each scene begins with a window. The client has to hear when that doesn't open: then it asks the player itself.
local FIRST = { [events.LOGIN_WINDOW] = true, [events.ROLE_WINDOW] = true, [events.SCENE_OPENED] = true }

function core.onEvent(id, ...)
    if events.raise(id, ...) or not FIRST[id] or window.isOpen() then return end
    window.closeAll()
    error("the first window can't open", 0)
end

core.onData = data.raise

-- What happens in each frame, in this order. One that fails doesn't hold up the others.
local steps = {
    routines.step,
    actions.step,
    design.step,
    controls.handleClicks,
    window.step,
    task.step,
    riding.step,
    function() camera.step(task.getFoe() or target.getOpponent()) end,
    function() gates.step() end,
    beasts.step,
    recovery.step,
    performance.step,
    roadblock.step,
    dives.step,
    combatText.step,
    targetRing.step,
    fading.step,
    prompt.step,
}

function core.onLoop()
    for _, step in ipairs(steps) do events.tryCall(step) end
end

core.onQuit = session.finish

function core.onUninit()
    session.stop()
    -- Its slow motion would outlive it.
    events.tryCall(cutscene.stop)
    window.clear()
end

local function enter(open)
    return function()
        window.closeAll()
        settings.applyAll()
        open()
        -- What an update has left for later comes from now on.
        Kestrun.KxLuaResource.DownloadMissingFiles()
    end
end

events.listen(events.LOGIN_WINDOW, enter(function()
    sounds.playMusic("theme")
    Login:open()
end))
events.listen(events.ROLE_WINDOW, enter(roles.open))
events.listen(events.SCENE_OPENED, enter(function()
    Valley:open()
    lost.askAgain()
end))
events.listen(events.SCENE_CHANGE, function()
    window.closeAll()
    Valley:prepare()
    loadingScreen.prepare()
end)

events.listen(events.SHOW_MESSAGE, hint.showImportant)
events.listen(events.ERROR_CODE, function(code)
    if not performance.handleCode(code) and not entering.hears(code) then hint.showImportant(texts.message(code)) end
end)
events.listen(events.WAIT_CIRCLE, function(isShown, text)
    if isShown then waiting.show(text ~= "" and text or texts.message(RECONNECTING)) else waiting.hide() end
end)

events.listen(events.QUIT_WINDOW, farewell.ask)
events.listen(events.NET_ERROR, lost.ask)
