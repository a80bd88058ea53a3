-- What lies above the game itself, in every place: all at the edges, for the middle belongs to the world.
local Menu = require("ui.menu")
local astray = require("ui.foeSign")
local entities = require("entities")
local blessings = require("ui.blessings")
local controls = require("play.controls")
local loadingScreen = require("loadingScreen")
local defeat = require("ui.defeat")
local events = require("events")
local friends = require("ui.friendSigns")
local hint = require("hint")
local lessons = require("ui.tutorial")
local life = require("ui.healthBar")
local messages = require("ui.messages")
local place = require("place")
local progress = require("ui.experienceBar")
local routines = require("routines")
local skills = require("ui.skillButtons")
local sounds = require("sounds")
local target = require("play.target")
local texts = require("texts")
local touch = require("ui.touch")
local warning = require("ui.warning")
local window = require("window")

local input, key = Engine.Input, Engine.Key

local Valley = window.kind("UI/Windows/valley.prefab")

-- Where the bar of whoever guards a place can begin, in units of the design: beside the hero's own.
local BESIDE_OWN = 276
-- Metres ahead of the camera to the middle of what the player sees, and how many sixteen metres around it are needed.
local AHEAD, AROUND = 20, 4
-- Seconds until a place's name comes, in which it comes or goes, and for which it stays.
local BEFORE, FADING, STAYING = 0.8, 0.7, 2.2

function Valley:opened()
    loadingScreen.fadeOut()
    Kestrun.KxLuaWrapper.SetChunkLoadParams(Engine.Camera.Main.Transform, AHEAD, AROUND)
    self.own, self.target = life.at(self, "own"), life.at(self, "target")
    self.guardian = life.at(self, "guardian")
    self:fit(function(wide) self:settle(wide) end)
    self.astray, self.friends = astray.at(self, "signs/astray"), friends.at(self, "signs/friend")
    self.progress = progress.at(self, "own/progress/done")
    self.skills = skills.at(self, "skills", "skill")
    self.blessings = blessings.at(self, "blessings")
    self.messages = messages.at(self)
    self.defeat = defeat.at(self)
    self.warning = warning.at(self)
    touch.bind(self)
    self:click("menu", self.escape)
    self:run(self.follow)
    self:run(function()
        loadingScreen.waitForScene()
        self:run(lessons.watch)
        sounds.play("arrival")
        self:announce(texts.places[place.id] or "")
        lessons.give(self)
    end)
    self:on(events.VICTORY_SHOWN, function()
        sounds.play("blessing")
        self:run(function() self:announce(texts.victory) end)
    end)
    self:on(events.CELEBRATION, function(name, text)
        self:run(function()
            self:announce(name)
            hint.showImportant(text)
        end)
    end)
end

-- In a narrow window there is room for one more bar at the right only.
function Valley:settle(wide)
    local bar = self:part("guardian")
    bar.AnchoredPosition = Engine.Vector2(math.max(0, BESIDE_OWN + (bar.Rect.Width - wide) / 2), bar.AnchoredPosition.Y)
end

-- Together with the place.
function Valley:appear()
    self.group.BlocksPointer = false
    loadingScreen.waitForScene()
    self.group.BlocksPointer = true
    window.appear(self)
    if self.isBare then self.group.Alpha = 0 end
end

-- Shows how things stand, in every frame.
function Valley:follow()
    while true do
        self.own:show(not self.isBare and entities.getHero() or nil)
        self.guardian:show(not self.isBare and place.findFightingGuardian() or nil)
        -- Whoever guards a place has that bar of his own.
        local aim = not self.isBare and target.get() or nil
        self.target:show(aim and not entities.isGuardian(aim) and aim or nil)
        local hasSigns = not self.isBare and not self.isCovered and loadingScreen.isFinished()
        self.astray:step(hasSigns)
        self.friends:step(hasSigns)
        self.progress:step()
        self.skills:step()
        self.blessings:step()
        self.messages:step(not (self.isBare or self.isCovered and not self.isBeside or loadingScreen.coversScene() or
            Engine.Screen.IsMinimised))
        self.defeat:step()
        self.warning:step()
        if not self.isCovered then touch.step(self) end
        routines.wait()
    end
end

-- Large letters come and go, one line after another: the place's name, or what has happened there. Within a routine.
function Valley:announce(text)
    while self.isAnnouncing do routines.wait() end
    self.isAnnouncing = true
    self:write("place/name", text)
    local group, gone = self:part("place", Engine.CanvasGroup), 2 * FADING + STAYING
    -- A click beside the letters is meant for the world.
    local letters = self:part("place/name", Engine.Text)
    letters.Rect.SizeDelta = Engine.Vector2(letters.PreferredWidth + 1, letters.Rect.SizeDelta.Y)
    local passed = -BEFORE
    while passed < gone do
        -- A line that stands there already is read first. Where the hero falls, the letters that say so take this place, and behind the
        -- menu nobody sees them.
        passed = passed + Engine.Time.RealDelta
        if self.defeat.isFallen or self.isBare or group.Alpha == 0 and hint.isShown() then passed = math.min(passed, 0) end
        group.Alpha = math.max(0, math.min(passed / FADING, (gone - passed) / FADING, 1))
        group.BlocksPointer = group.Alpha > 0
        routines.wait()
    end
    self.isAnnouncing = false
end

function Valley:hearKeys()
    if Engine.Gui.IsWriting then
        controls.release()
    elseif self.messages:isWriting() then
        self.messages:hearKeys()
    elseif not loadingScreen.coversScene() then
        -- Nothing opens over the picture that covers the way, or begins behind it.
        self:lead()
    end
end

-- Other keys of the same frame were pressed before Escape or Enter. They may have opened something.
function Valley:lead()
    if not self.defeat:hearKeys() then controls.step() end
    if not window.isBaseOnTop() then return end
    if input.GetKeyDown(key.Escape) then
        self:escape()
    elseif input.GetKeyDown(key.Enter) then
        self.messages:write()
    end
end

-- What one doesn't need meanwhile makes room. Above a window that lies low, friends can still be read.
function Valley:covered(other)
    controls.release()
    self.skills:leave()
    self.isCovered = true
    self:show("touch", false)
    self:show("menu", false)
    self:show("skills", false)
    self:show("blessings", false)
    self:show("lesson", false)
    self.messages:rest()
    self.isBeside = other.top ~= nil
    self:show("messages", self.isBeside)
    self.messages:raise(other.top or 0)
end

function Valley:uncovered()
    self.isCovered = false
    self:show("menu", true)
    self:show("skills", true)
    self:show("blessings", true)
    self:show("messages", true)
    self.messages:raise(0)
end

-- Of the game only its mood is left behind the menu.
function Valley:escape()
    Menu:open(function(isOpen)
        self.isBare = isOpen
        self.group.Alpha = isOpen and 0 or 1
    end)
end

return Valley
