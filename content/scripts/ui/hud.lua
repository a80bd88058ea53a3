-- The window above the game itself, in every place. All of its parts are at the edges, so that the middle of the screen shows the world.
local Menu = require("ui.menu")
local blessingIcons = require("ui.blessings")
local controls = require("play.controls")
local defeat = require("ui.defeat")
local entities = require("entities")
local events = require("events")
local experienceBar = require("ui.experienceBar")
local foeSign = require("ui.foeSign")
local friendSigns = require("ui.friendSigns")
local healthBar = require("ui.healthBar")
local hint = require("hint")
local loadingScreen = require("loadingScreen")
local messageBox = require("ui.messages")
local place = require("place")
local routines = require("routines")
local skillButtons = require("ui.skillButtons")
local sounds = require("sounds")
local target = require("play.target")
local texts = require("texts")
local touch = require("ui.touch")
local tutorial = require("ui.tutorial")
local warning = require("ui.warning")
local window = require("window")

local input, key = Engine.Input, Engine.Key

local Hud = window.kind("UI/Windows/valley.prefab")

-- Where the health bar of a guardian can begin, in design units: beside that of the hero.
local GUARDIAN_BAR_LEFT = 276
-- The client only loads the objects around a point in front of the camera. These are the distance of the point from the camera in metres,
-- and the number of chunks that are loaded on each side of it. A chunk is an area that is 16 metres wide.
local VIEW_DISTANCE, LOAD_RANGE = 20, 4
-- Seconds until an announcement appears, in which it fades in or out, and for which it stays.
local ANNOUNCEMENT_DELAY, ANNOUNCEMENT_FADE, ANNOUNCEMENT_TIME = 0.8, 0.7, 2.2

function Hud:onOpened()
    loadingScreen.fadeOut()
    Kestrun.KxLuaWrapper.SetChunkLoadParams(Engine.Camera.Main.Transform, VIEW_DISTANCE, LOAD_RANGE)
    self:createParts()
    self:onClick("menu", self.escape)
    self:run(self.updateParts)
    self:run(self.welcome)
    self:onEvent(events.VICTORY_SHOWN, function()
        sounds.play("blessing")
        self:run(function() self:announce(texts.victory) end)
    end)
    self:onEvent(events.CELEBRATION, function(title, text)
        self:run(function()
            self:announce(title)
            hint.showImportant(text)
        end)
    end)
end

function Hud:createParts()
    self.heroBar, self.targetBar = healthBar.new(self, "own"), healthBar.new(self, "target")
    self.guardianBar = healthBar.new(self, "guardian")
    self:onResize(function(width) self:moveGuardianBar(width) end)
    self.foeSign = foeSign.new(self, "signs/astray")
    self.friendSigns = friendSigns.new(self, "signs/friend")
    self.experienceBar = experienceBar.new(self, "own/progress/done")
    self.skillButtons = skillButtons.new(self, "skills", "skill")
    self.blessingIcons = blessingIcons.new(self, "blessings")
    self.messageBox = messageBox.new(self)
    self.defeat = defeat.new(self)
    self.warning = warning.new(self)
    touch.bind(self)
end

-- Shows the name of the place, and then the tutorial.
function Hud:welcome()
    loadingScreen.waitForScene()
    self:run(tutorial.watch)
    sounds.play("arrival")
    self:announce(texts.places[place.id] or "")
    tutorial.show(self)
end

-- Usually the bar is in the middle. In a narrow window it moves to the right, where it has room.
function Hud:moveGuardianBar(windowWidth)
    local bar = self:getPart("guardian")
    local x = math.max(0, GUARDIAN_BAR_LEFT + (bar.Rect.Width - windowWidth) / 2)
    bar.AnchoredPosition = Engine.Vector2(x, bar.AnchoredPosition.Y)
end

-- The window appears together with the scene.
function Hud:fadeIn()
    self.group.BlocksPointer = false
    loadingScreen.waitForScene()
    self.group.BlocksPointer = true
    window.fadeIn(self)
    if self.isHidden then self.group.Alpha = 0 end
end

-- Returns the entity for the bar of the hero's target. A guardian has a bar of its own, and the sign of a friend out of view also shows the
-- friend's name and health.
function Hud:findTargetForBar()
    local entity = target.get()
    local isShownElsewhere = entity and (entities.isGuardian(entity) or self.friendSigns:hasSign(entity.id))
    return not isShownElsewhere and entity or nil
end

-- Returns whether the player can read the messages now.
function Hud:showsMessages()
    -- The messages stay visible beside a low window, such as a talk.
    local isHidden = self.isHidden or self.isCovered and not self.isCoveredPartly
    return not (isHidden or loadingScreen.coversScene() or Engine.Screen.IsMinimised)
end

-- Updates all parts in each frame.
function Hud:updateParts()
    while true do
        self.heroBar:update(not self.isHidden and entities.getHero() or nil)
        self.guardianBar:update(not self.isHidden and place.findFightingGuardian() or nil)
        self.targetBar:update(not self.isHidden and self:findTargetForBar() or nil)
        local hasSigns = not self.isHidden and not self.isCovered and loadingScreen.isFinished()
        self.foeSign:step(hasSigns)
        self.friendSigns:step(hasSigns)
        self.experienceBar:step()
        self.skillButtons:step()
        self.blessingIcons:step()
        self.messageBox:step(self:showsMessages())
        self.defeat:step()
        self.warning:step()
        if not self.isCovered then touch.step(self) end
        routines.wait()
    end
end

-- Shows a text in large letters for some seconds, such as the name of the place. If there is another one, this one waits for it. Only for
-- routines.
function Hud:announce(text)
    while self.isAnnouncing do routines.wait() end
    self.isAnnouncing = true
    self:setText("place/name", text)
    local group = self:getPart("place", Engine.CanvasGroup)
    -- The part is only as wide as the letters, so that clicks beside them reach the world.
    local letters = self:getPart("place/name", Engine.Text)
    letters.Rect.SizeDelta = Engine.Vector2(letters.PreferredWidth + 1, letters.Rect.SizeDelta.Y)

    local duration = 2 * ANNOUNCEMENT_FADE + ANNOUNCEMENT_TIME
    local time = -ANNOUNCEMENT_DELAY
    while time < duration do
        time = time + Engine.Time.RealDelta
        -- The letters start again later if the message about a defeat needs their place, or if the menu hides them. They also don't appear
        -- while the player reads a line.
        local mustWait = self.defeat.isDefeated or self.isHidden or group.Alpha == 0 and hint.isShown()
        if mustWait then time = math.min(time, 0) end
        group.Alpha = math.max(0, math.min(time / ANNOUNCEMENT_FADE, (duration - time) / ANNOUNCEMENT_FADE, 1))
        group.BlocksPointer = group.Alpha > 0
        routines.wait()
    end
    self.isAnnouncing = false
end

function Hud:handleKeys()
    if Engine.Gui.IsWriting then
        controls.release()
    elseif self.messageBox:isWriting() then
        self.messageBox:handleKeys()
    elseif not loadingScreen.coversScene() then
        self:handleGameKeys()
    end
end

function Hud:handleGameKeys()
    local isHandled = self.defeat:handleKeys()
    if not isHandled then controls.step() end
    -- Another key of this frame may have opened a window. It was pressed before Escape or Enter.
    if not window.isBaseOnTop() then return end
    if input.GetKeyDown(key.Escape) then
        self:escape()
    elseif input.GetKeyDown(key.Enter) then
        self.messageBox:startWriting()
    end
end

-- Hides what the player doesn't need while another window is open. The field "top" of a low window is its height in design units. The
-- messages stay visible above such a window.
function Hud:onCovered(other)
    controls.release()
    self.skillButtons:releaseAll()
    self.isCovered = true
    self:setVisible("touch", false)
    self:setVisible("menu", false)
    self:setVisible("skills", false)
    self:setVisible("blessings", false)
    self:setVisible("lesson", false)
    self.messageBox:stopWriting()
    self.isCoveredPartly = other.top ~= nil
    self:setVisible("messages", self.isCoveredPartly)
    self.messageBox:moveAbove(other.top or 0)
end

function Hud:onUncovered()
    self.isCovered = false
    self:setVisible("menu", true)
    self:setVisible("skills", true)
    self:setVisible("blessings", true)
    self:setVisible("messages", true)
    self.messageBox:moveAbove(0)
end

-- Opens the menu, and hides this window completely while it is open.
function Hud:escape()
    Menu:open(function(isMenuOpen)
        self.isHidden = isMenuOpen
        self.group.Alpha = isMenuOpen and 0 or 1
    end)
end

return Hud
